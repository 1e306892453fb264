// What a switch of the layout means for the sources and for the floating camera window.
import { bridge } from '@/renderer/common/bridge'
import { rtcEngine, varizadaLive } from '@/renderer/features/live/engine/varizada-live'
import { isLiving } from '@/renderer/features/live/source-config'
import { VideoShapeType } from '@/shared/constants'
import type { LiveLayout } from '@/shared/records/live'
import { useStore } from '@/store'
import type { LiveConfig } from '@/store/modules/live'
import { excludingWindows } from '../control/floating-camera'

/**
 * Each layout remembers which sources were on, while the camera and the display stay those chosen last.
 * Returns whether anything differed.
 */
export function restoreSources(stored: LiveConfig): boolean {
  const { state, dispatch } = useStore()
  const current = state.live.varizadaConfig
  // The devices may have been plugged in or unplugged since.
  const microphone = { ...stored.microphone, canEnable: current.microphone.canEnable }
  const camera = {
    ...current.camera,
    enable: stored.camera.enable && current.camera.canEnable !== false,
  }
  // The computer's sound is not switched here, so its flag stays too.
  const screen = { ...current.screen, enable: stored.screen.enable }

  const switches = {
    microphone: microphone.enable !== current.microphone.enable,
    camera: camera.enable !== current.camera.enable,
    screen: screen.enable !== current.screen.enable,
  }
  if (switches.microphone) {
    if (microphone.enable && microphone.canEnable !== false) rtcEngine.value?.enableLocalAudio()
    else rtcEngine.value?.disableLocalAudio()
  }
  if (switches.camera) {
    if (camera.enable) rtcEngine.value?.enableLocalVideo()
    else rtcEngine.value?.disableLocalVideo()
    bridge.send('live-avatar-enable', { enable: camera.enable })
  }
  if (switches.screen) {
    const captureId = screen.captureId ?? state.live.displays[0]?.captureId ?? null
    if (!screen.enable) varizadaLive.value?.stopScreenCapture()
    else if (captureId !== null) varizadaLive.value?.setScreenShare(captureId)
    screen.captureId = captureId
  }

  const differs =
    Object.values(switches).includes(true) ||
    stored.camera.deviceId !== current.camera.deviceId ||
    stored.screen.captureId !== current.screen.captureId
  if (differs) {
    const sources = { microphone, camera, screen }
    dispatch('live/setVarizadaConfig', sources)
    if (isLiving()) dispatch('live/setLiveParams', sources)
  }
  return differs
}

/** Leaves the floating camera out of the screen capture, unless the layout has no camera region of its own. */
export async function placeFloatingCamera(layout: LiveLayout, isLesson: boolean): Promise<void> {
  const { state } = useStore()
  const isCameraOn = state.live.varizadaConfig.camera.enable

  if (!layout.shapes.some(shape => shape.use === VideoShapeType.CAMERA)) {
    rtcEngine.value?.setScreenCaptureExcludingWindowsById([])
    if (isCameraOn && state.isWin7) bridge.send('open-live-avatar', {})
    else if (isCameraOn && !isLesson) bridge.send('live-avatar-enable', { enable: true })
    return
  }

  if (state.isWin7) bridge.send('close-live-avatar')
  else if (!isLesson) bridge.send('live-avatar-enable', { enable: false })
  if (isCameraOn) await excludingWindows()
}
