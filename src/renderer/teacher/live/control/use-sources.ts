import { bridge } from '@/renderer/common/bridge'
import { useTimers } from '@/renderer/common/use-timers'
import { rtcEngine, varizadaLive } from '@/renderer/features/live/engine/varizada-live'
import { changeSource, encoderPreset, liveConfig } from '@/renderer/features/live/source-config'
import { AddinStatusMap, LiveCanvasLayout, LivePlaceholderImages, VideoShapeType } from '@/shared/constants'
import type { Id } from '@/shared/records/id'
import type { LiveLayout } from '@/shared/records/live'
import { useStore } from '@/store'
import type { LiveConfig } from '@/store/modules/live'
import { activate } from '../../common/addin/messages'
import { pushImage, stopPushImage } from '../layouts/output-layers'
import { currentLayout, updateLocalSlide } from '../layouts/stored-layouts'
import { useLivePictures } from '../layouts/use-live-pictures'
import {
  initCameras,
  initMicrophones,
  initScreenRecord,
  lessonDisplay,
  listDisplays,
  refreshCameraDevices,
} from './device-lists'
import { afterOnEngine } from './engine-timer'
import { excludingWindows } from './floating-camera'
import { adjustAdaptation, shapeOf, type SourceUse } from './source-shapes'

const { CAMERA, SCREEN } = VideoShapeType

const virtualSoundCardPrompt =
  '如果需要共享电脑声音，请输入您的电脑密码用以安装音频驱动，并重新启动Lumora应用'

/** Makes the engine mix the layout, and keeps the layout for the next live. */
export function changePreview(layout: LiveLayout): void {
  const { camera, screen } = liveConfig()
  if (camera.enable || screen.enable) {
    stopPushImage()
    varizadaLive.value?.setCanvasConfig(layout, { camera, screen, dimensions: encoderPreset().dimensions })
  }
  void updateLocalSlide(layout.name, layout)
}

export function previewCurrentLayout(): void {
  const layout = currentLayout()
  if (layout) changePreview(layout)
}

/** With neither camera nor screen, the class sees a still picture. */
export function pushPlaceholder(): void {
  const { camera, screen, microphone } = liveConfig()
  if (camera.enable || screen.enable) return
  const address = LivePlaceholderImages[microphone.enable ? 'ONLY_MICROPHONE' : 'EMPTY']
  pushImage(address).catch(error => console.error('pushImage:', error))
}

/** Sets up and switches the microphone, the camera and the screen. */
export function useSources(isLesson: boolean) {
  const { state, dispatch } = useStore()
  const { after } = useTimers()
  const pictures = useLivePictures()
  let hasInstallVirtualSoundCard = false

  /** Resolves to false if there is no engine, or it was destroyed meanwhile. */
  async function initSources(settings: LiveConfig): Promise<boolean> {
    const engine = varizadaLive.value
    if (!engine) return false
    const screen = await initScreenRecord(engine, settings.screen)
    const camera = await initCameras(engine, settings.camera)
    const microphone = await initMicrophones(engine, settings.microphone)
    if (engine !== varizadaLive.value) return false
    // It may have failed meanwhile.
    camera.enable &&= liveConfig().camera.enable

    const isCameraOnCanvasOnly = !isLesson && state.live.currSlide?.name === LiveCanvasLayout.CUSTOM
    if (camera.enable && !isCameraOnCanvasOnly) bridge.send('open-live-avatar', {})
    if (!camera.canEnable) after(5000, () => void refreshCameraDevices())
    dispatch('live/setVarizadaConfig', { microphone, camera, screen })
    previewCurrentLayout()
    pushPlaceholder()
    engine.getRtcEngine()?.startNetworkProbeTest()
    layPictures()

    // Opening the devices puts the slide show in the background there.
    if (state.isWin7 && state.addinStatus === AddinStatusMap.SCREENING) afterOnEngine(3000, activate)
    afterOnEngine(1000, () => liveConfig().camera.enable && excludingWindows())
    return true
  }

  function layPictures(): void {
    const layout = currentLayout()
    if (!layout) return
    void pictures.initVideoWatermark(layout)
    if (layout.background?.type === 'image') void pictures.setLiveBackground(layout.background, layout)
  }

  function adapt(use: SourceUse, enable: boolean): void {
    const layout = currentLayout()
    if (layout) dispatch('live/setCurrSlide', adjustAdaptation(use, enable, layout))
  }

  function afterSwitch(enable: boolean): void {
    pictures.restartLayerTimer(1000)
    afterOnEngine(300, () => {
      previewCurrentLayout()
      if (enable) void excludingWindows()
    })
  }

  async function checkCurrentCamera(): Promise<void> {
    const current = await varizadaLive.value?.getCurrentVideoDevice()
    if (current) changeSource('camera', { deviceId: current.device_id })
  }

  function enableCamera(enable: boolean, living?: boolean): void {
    // A second "off" would remember the filled canvas as the screen's place.
    if (enable === liveConfig().camera.enable) return
    const result = enable ? rtcEngine.value?.enableLocalVideo() : rtcEngine.value?.disableLocalVideo()
    if (result !== 0) return
    changeSource('camera', { enable }, living)
    if (enable && !liveConfig().camera.deviceId) void checkCurrentCamera()

    const isOnCanvas = Boolean(shapeOf(currentLayout(), CAMERA))
    if (isOnCanvas && state.isWin7) bridge.send('close-live-avatar')
    else if (isLesson || !isOnCanvas) bridge.send('live-avatar-enable', { enable })
    adapt(CAMERA, enable)
    afterSwitch(enable)
  }

  async function captureScreen(): Promise<void> {
    const captureId = liveConfig().screen.captureId ?? lessonDisplay(await listDisplays())?.captureId
    if (captureId === undefined) enableScreen(false)
    else if (liveConfig().screen.enable) changeScreen(captureId)
  }

  function enableScreen(enable: boolean, living?: boolean): void {
    const { screen } = liveConfig()
    if (enable === screen.enable) return
    // Who doesn't wait until the chosen display is back shows the lesson's.
    const choice = screen.isGone && { isGone: false, isChosen: false, captureId: null }
    changeSource('screen', { enable, ...choice }, living)
    if (enable) void captureScreen()
    else varizadaLive.value?.stopScreenCapture()
    adapt(SCREEN, enable)
    afterSwitch(enable)
  }

  /**
   * It can't be captured any more. The lesson's own display is captured again as soon as the displays are listed anew. If
   * they are not, somebody has ended the capture, as in the system's own bar.
   */
  function loseScreen(): void {
    const { enable, isChosen } = liveConfig().screen
    if (!isChosen) {
      changeSource('screen', { captureId: null })
      after(5000, () => liveConfig().screen.captureId === null && enableScreen(false))
    } else if (enable) {
      enableScreen(false)
      changeSource('screen', { isGone: true })
    }
  }

  /** While the screen is off, the choice is only noted: nothing may be captured then. */
  function changeScreen(captureId: Id): void {
    if (liveConfig().screen.enable) varizadaLive.value?.setScreenShare(captureId)
    changeSource('screen', { captureId })
  }

  /** The lesson's display is no choice: if the lesson moves, the capture follows. */
  function chooseScreen(captureId: Id): void {
    const isChosen = captureId !== lessonDisplay(state.live.displays)?.captureId
    changeSource('screen', { isChosen, isGone: false })
    changeScreen(captureId)
  }

  function enableMicrophone(enable: boolean, living?: boolean): void {
    const result = enable ? rtcEngine.value?.enableLocalAudio() : rtcEngine.value?.disableLocalAudio()
    if (result === 0) changeSource('microphone', { enable }, living)
  }

  function enableSystemAudio(enable: boolean): void {
    const engine = rtcEngine.value
    if (bridge.platform === 'darwin') engine?.pullVirtualSoundCardInfo()
    const result = enable ? engine?.enableAudioInternalRecording() : engine?.disableAudioInternalRecording()
    if (result === 0) changeSource('screen', { enableSystemAudio: enable })
  }

  /** macOS needs a driver to capture the computer's sound. A page knows no folders, so the paths are relative. */
  function installVirtualSoundCard(): void {
    if (hasInstallVirtualSoundCard) return
    hasInstallVirtualSoundCard = true
    rtcEngine.value?.installVirtualSoundCard(
      virtualSoundCardPrompt,
      'static/logo.icns',
      'virtualSoundCard/sh/install.sh',
      'virtualSoundCard/KWStannisDriver.driver',
    )
  }

  return {
    initSources,
    enableCamera,
    enableScreen,
    loseScreen,
    chooseScreen,
    enableMicrophone,
    enableSystemAudio,
    installVirtualSoundCard,
  }
}
