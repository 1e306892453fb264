import { eventBus } from '@/renderer/common/event-bus'
import { useTimers } from '@/renderer/common/use-timers'
import type { FaceBox } from '@/shared/records/face'
import type { Speaker } from '@/shared/records/meeting'
import { useIntervalFn } from '@vueuse/core'
import { type Ref } from 'vue'
import { faceShift } from './face-shift'

/** Keeps the face in sight where a portrait frame shows only a part of a landscape picture. */
export function useFaceCentring(member: () => Speaker, surface: Readonly<Ref<HTMLElement | null>>) {
  const { after } = useTimers()
  const polling = useIntervalFn(askForFace, 1000, { immediate: false })
  let cancelStart: (() => void) | undefined
  /** In canvas units, so that it stays right when the window is resized. */
  let prevOffsetX = 0

  /** Checked each time, because the first picture can be late. */
  function askForFace(): void {
    const canvas = surface.value?.querySelector('canvas')
    if (!canvas || canvas.clientWidth <= Math.max(canvas.clientHeight, surface.value!.clientWidth)) return
    const { id, name } = member()
    const frame = { uid: String(id), name, dt: Date.now() }
    eventBus.emit('FACE_DETECTION', { command: 'GetFacePosition', val: { frame } })
  }

  function setCanvasPosition(face: FaceBox | null): void {
    const view = surface.value
    const canvas = view?.querySelector('canvas')
    const layer = view?.firstElementChild
    const pictureWidth = canvas?.getBoundingClientRect().width
    if (!view || !canvas || !pictureWidth || !(layer instanceof HTMLElement)) return
    const scale = pictureWidth / canvas.offsetWidth
    const frameWidth = view.getBoundingClientRect().width
    prevOffsetX = faceShift(face, { frameWidth, pictureWidth, shift: prevOffsetX * scale }) / scale
    layer.style.translate = `${prevOffsetX}px`
  }

  function stop(): void {
    cancelStart?.()
    polling.pause()
  }

  /** Call it when the video has been bound. */
  function start(): void {
    stop()
    prevOffsetX = 0
    if (surface.value && surface.value.clientHeight > surface.value.clientWidth)
      cancelStart = after(3000, polling.resume)
  }

  eventBus.handle('FACE_DETECTION', {
    FacePosition({ frame, boundingBox }) {
      if (polling.isActive.value && frame?.uid === String(member().id)) setCanvasPosition(boundingBox)
    },
  })

  return { start, stop }
}
