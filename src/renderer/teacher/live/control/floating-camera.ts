// What the floating camera window and the preview window need from the window that runs the engine.
import { bridge } from '@/renderer/common/bridge'
import { rtcEngine } from '@/renderer/features/live/engine/varizada-live'
import type { AvatarMessage } from '@/shared/channels/live-windows'
import { LiveCanvasLayout } from '@/shared/constants'
import { PreviewType } from '@/shared/live-engine'
import { useStore } from '@/store'

const { kPreviewTypeCameraOnly, kPreviewTypeMixedVideo } = PreviewType

export const sendMsgToMainRender = (message: AvatarMessage) => bridge.send('send-msg-live-to-avatar', message)

export function setShmId(previewType: PreviewType, shmId: string | null): void {
  const { dispatch } = useStore()
  if (previewType === kPreviewTypeMixedVideo) return dispatch('live/setMixShmId', shmId)
  dispatch('live/setCameraShmId', shmId)
  bridge.send('live-avatar-shm', { previewType, shmId })
}

/** Answers the floating camera window. */
export function getCameraShmId(): void {
  const { cameraShmId: shmId, currSlide, varizadaConfig } = useStore().state.live
  bridge.send('change-useWebGL', { enable: Boolean(varizadaConfig.useWebGL) })
  if (shmId) bridge.send('live-avatar-shm', { previewType: kPreviewTypeCameraOnly, shmId })
  if (currSlide) sendMsgToMainRender({ op: 'UpdateLiveLayout', data: { layout: currSlide.name } })
  // A window that was opened again has a new id, and on a slow computer it is there only now.
  if (currSlide) void excludingWindows()
}

/** Answers the preview window. */
export function getMixShmId(): void {
  const { mixShmId: shmId } = useStore().state.live
  if (shmId) bridge.send('send-mix-shm', { previewType: kPreviewTypeMixedVideo, shmId })
}

/** Keeps the floating camera out of the screen capture, except in the layout that shows the camera that way. */
export async function excludingWindows(): Promise<void> {
  const isCaptured = () => useStore().state.live.currSlide?.name === LiveCanvasLayout.USER_OVERLAY
  if (isCaptured()) return
  const sourceId = await bridge.invoke('get-avatar-mediasourceid')
  if (isCaptured()) return
  if (bridge.platform === 'win32') rtcEngine.value?.setScreenCaptureExcludingWindowsById([])
  if (sourceId) rtcEngine.value?.setScreenCaptureExcludingWindowsById([Number(sourceId.split(':')[1])])
}
