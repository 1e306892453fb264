import { eventBus } from '@/renderer/common/event-bus'
import { LiveAvatarLayout } from '@/shared/constants'
import { onScopeDispose, ref, type Ref } from 'vue'
import { AvatarSegmenter } from './avatar-segmenter'

/** Square, round or cut out. The cut-out is computed only while it is shown. */
export function useAvatarShape(
  surface: () => HTMLCanvasElement | undefined,
  cutOut: Readonly<Ref<HTMLCanvasElement | null>>,
) {
  const currLayout = ref<LiveAvatarLayout>(LiveAvatarLayout.NORMAL)
  /** Only the first cut-out has to wait for the model. */
  const showLoading = ref(true)
  let segmentation: AvatarSegmenter | undefined

  function handleChangeLayout(shape: LiveAvatarLayout): void {
    if (shape === currLayout.value) return
    if (shape === LiveAvatarLayout.TRANSPARENT) startCutOut()
    if (currLayout.value === LiveAvatarLayout.TRANSPARENT) {
      segmentation?.stop()
      showLoading.value = false
    }
    currLayout.value = shape
  }

  function startCutOut(): void {
    segmentation ??= new AvatarSegmenter(surface, cutOut.value!)
    segmentation.renderFirstFrame()
    segmentation.renderVideoFrame().catch((error: unknown) => {
      console.error('[AvatarSegmenter] exception:%s', error)
      // The placeholder would stay as a frozen picture.
      if (currLayout.value === LiveAvatarLayout.TRANSPARENT) handleChangeLayout(LiveAvatarLayout.NORMAL)
    })
  }

  eventBus.handle('LIVE_SETTING', {
    OnFirstFrame() {
      if (currLayout.value === LiveAvatarLayout.TRANSPARENT) showLoading.value = false
    },
  })
  onScopeDispose(() => segmentation?.stop())

  return { currLayout, showLoading, handleChangeLayout }
}
