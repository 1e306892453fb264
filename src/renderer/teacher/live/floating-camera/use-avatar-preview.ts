/*
 * Receives the id of a shared camera picture over the bridge and draws that picture into the view.
 * The reader's callback asks for the id, the `live-avatar-shm` answer stores it, and
 * `startPreview` runs once id, reader and element are there. Folding stops the drawing but keeps
 * the id, so unfolding can start at once.
 */
import { bridge } from '@/renderer/common/bridge'
import { useTimers } from '@/renderer/common/use-timers'
import { useShmReader } from '@/renderer/features/live/engine/varizada-shm-reader'
import { PreviewType } from '@/shared/live-engine'
import { onScopeDispose, ref, type Ref } from 'vue'

/** Shows the live window's camera picture in the element, unless the window is folded. */
export function useAvatarPreview(view: Readonly<Ref<HTMLElement | null>>) {
  const { after } = useTimers()
  const fold = ref(false)
  let shmId: string | undefined
  let rendererId: number | undefined

  const askForId = () => bridge.send('get-camera-shm')
  const varizadaShm = useShmReader(() => {
    askForId()
    after(3000, () => shmId || askForId())
  })

  function stopPreview(): void {
    varizadaShm.value?.stopPreview(rendererId)
    rendererId = undefined
  }

  function startPreview(retries = 1): void {
    // A preview that already runs has a `rendererId`, so calling this again is harmless.
    if (fold.value || rendererId || !shmId || !view.value) return
    const result = varizadaShm.value?.previewCameraView(view.value) ?? -1
    // A missing reader counts as -1, a failure like any other result that isn't positive. The
    // default allows one more try after 500 ms.
    if (result > 0) rendererId = result
    else if (retries > 0) after(500, () => startPreview(retries - 1))
  }

  onScopeDispose(
    bridge.on('live-avatar-shm', picture => {
      const id = picture.shmId ? String(picture.shmId) : undefined
      const reader = varizadaShm.value?.getRtcEngine()
      if (picture.previewType !== PreviewType.kPreviewTypeCameraOnly || !reader || id === shmId) return
      shmId = id
      // Also clears `rendererId`; otherwise `startPreview` would return early and the new id would
      // never be shown.
      stopPreview()
      if (!id) return
      reader.setShmId(picture.previewType, id)
      startPreview()
    }),
  )
  onScopeDispose(
    bridge.on('change-useWebGL', ({ enable }) => varizadaShm.value?.getRtcEngine().setUseWebGl(enable)),
  )

  function setFold(isFolded: boolean): void {
    fold.value = isFolded
    bridge.send('live-avatar-fold', { fold: isFolded })
    if (isFolded) return stopPreview()
    startPreview()
    // The id may have changed while folded; an answer with the same id is ignored.
    askForId()
  }

  /** The canvas with the camera's picture, once it has one. */
  function surface(): HTMLCanvasElement | undefined {
    const canvas = view.value?.querySelector('canvas')
    return canvas?.width ? canvas : undefined
  }

  return { fold, setFold, surface }
}
