/*
 * Maps commands of the live to the engine, the sources, the pictures, the store or a flag that the
 * view shows. Messages arrive through the shared subscriber list, which calls `execCommand` on the
 * newest view only; storage events and the closing of the floating camera come the same way. A
 * view takes part once it has called `initEmitterEvents`, and the end of its scope removes it.
 */
import { bridge } from '@/renderer/common/bridge'
import type { BusMessages } from '@/renderer/common/bus-messages'
import { eventBus } from '@/renderer/common/event-bus'
import { deviceChoiceKey } from '@/renderer/features/live/engine/devices'
import { rtcEngine, varizadaLive } from '@/renderer/features/live/engine/varizada-live'
import { liveConfig } from '@/renderer/features/live/source-config'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { VideoShapeType } from '@/shared/constants'
import { cameraError, PreviewType, screenError, screenRefused } from '@/shared/live-engine'
import { useStore } from '@/store'
import { onScopeDispose, ref } from 'vue'
import { currentLayout } from '../layouts/stored-layouts'
import { useLivePictures } from '../layouts/use-live-pictures'
import { noteDevicesInUse, setMicrophoneByAssistant, updateDeviceList } from './device-lists'
import { setShmId } from './floating-camera'
import { adjustShapes } from './source-shapes'
import { subscribe, unsubscribe } from './subscribers'
import { usePushErrors } from './use-push-errors'
import { previewCurrentLayout, type useSources } from './use-sources'

type Message = BusMessages['LIVE_SETTING']
/**
 * Ties each handler's argument to its command. Handlers are optional, and `execCommand` silently
 * ignores a command that has none.
 */
type Handlers = { [M in Message as M['command']]?: (val: M['val']) => unknown }

export interface DispatcherHost {
  /** The lesson is ending while the view is open. */
  handleClose?: () => void
  onLocalPushStreamSuccess?: () => unknown
}

/** Carries out the commands of the topic `LIVE_SETTING`, between `initEmitterEvents` and the view's end. */
export function useDispatcher(host: DispatcherHost, sources: ReturnType<typeof useSources>) {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  const pictures = useLivePictures()
  const { setPushStreamError, showLiveError } = usePushErrors()

  const visibleVideoSetting = ref(false)
  const visiblePreview = ref(false)
  const visibleBackground = ref(false)
  // Stays at -1 until the first report arrives.
  const micVolumeEnergy = ref(-1)
  const speakerVolumeEnergy = ref(-1)

  const handlers: Handlers = {
    CloseLive: () => host.handleClose?.(),
    OpenLiveSetting: () => (visibleVideoSetting.value = true),
    CloseLiveSetting: () => (visibleVideoSetting.value = false),
    OpenLivePreview: () => (visiblePreview.value = true),
    CloseLivePreview: () => (visiblePreview.value = false),

    VideoEncoder(preset) {
      varizadaLive.value?.setVideoEncoderConfiguration(preset)
      previewCurrentLayout()
    },
    EnableCamera: ({ enable, living }) => sources.enableCamera(enable, living),
    EnableScreen: ({ enable, living }) => sources.enableScreen(enable, living),
    EnableMicrophone: ({ enable, living }) => sources.enableMicrophone(enable, living),
    EnableSystemAudio: ({ enable }) => sources.enableSystemAudio(enable),
    ChangeCamera: ({ deviceId }) => rtcEngine.value?.setVideoDevice(deviceId),
    ChangeMicrophone: ({ deviceId }) => rtcEngine.value?.setAudioRecordingDevice(deviceId),
    ChangeSpeaker: ({ deviceId }) => rtcEngine.value?.setAudioPlaybackDevice(deviceId),
    ChangeScreen: ({ captureId }) => sources.chooseScreen(captureId),
    ASSISTANT_SWITCH_MICROPHONE: setMicrophoneByAssistant,

    AdjustShapes({ use }) {
      const layout = currentLayout()
      // A resized picture has no partner to refit.
      if (!layout || use === VideoShapeType.IMAGE) return
      // Here `screen` is the browser's global, not the captured source. A 1920 by 1080 monitor
      // gives 1080 / 1920 = 0.5625, the height for a width of one.
      dispatch('live/setCurrSlide', adjustShapes(use, layout, screen.height / screen.width))
    },
    UpdateImageShape: ({ shapeId }) => pictures.updateVideoWatermark(String(shapeId)),
    AddImage: ({ filePath }) => pictures.addImage(filePath),
    UpdateImageUrl: ({ oUrl, newUrl }) => pictures.updateImageUrl(oUrl, newUrl),
    UpdateImage: ({ oUrl, newUrl }) => pictures.updateImage(oUrl, newUrl),
    DeleteImage: pictures.deleteImage,
    SelectedBackground(background) {
      // Not awaited, so the chooser closes at once.
      void pictures.changeBackground(background)
      visibleBackground.value = false
    },
    CloseBackground: () => (visibleBackground.value = false),

    ReportMicVolume({ volume, energy }) {
      micVolumeEnergy.value = Number(energy)
      // The view's own level follows each report, but the floating camera hears of it only while
      // the microphone is enabled.
      if (liveConfig().microphone.enable) bridge.send('live-avatar-volume', { volume, energy })
    },
    ReportSpeakerVolume: ({ energy }) => (speakerVolumeEnergy.value = Number(energy)),
    // Installs only when the card is reported missing.
    PullVirtualSoundCardInfo: ({ exist }) => exist || sources.installVirtualSoundCard(),
    StartCameraShm: ({ shmId }) => setShmId(PreviewType.kPreviewTypeCameraOnly, shmId),
    StopCameraShm: () => setShmId(PreviewType.kPreviewTypeCameraOnly, null),
    StartMixShm: ({ shmId }) => setShmId(PreviewType.kPreviewTypeMixedVideo, shmId),
    StopMixShm: () => setShmId(PreviewType.kPreviewTypeMixedVideo, null),
    AudioDeviceStateChanged: updateDeviceList,
    VideoDeviceStateChanged: updateDeviceList,
    PushStreamSuccess: () => host.onLocalPushStreamSuccess?.(),
    PushStreamError: setPushStreamError,
    LiveError(error) {
      showLiveError(error)
      // As if the teacher had switched it off, so that the button tells the truth and tries again.
      if (error.errCode === cameraError) sources.enableCamera(false)
      if (error.errCode === screenRefused) sources.enableScreen(false)
      // A lost capture takes its own path, unlike a refused one, which is simply switched off.
      if (error.errCode === screenError) sources.loseScreen()
    },
  }

  function execCommand({ command, val }: Message): void {
    try {
      // TypeScript can't link `command` to the type of `val` in a lookup, hence the cast.
      // `Handlers` still checks each handler against its command.
      handlers[command]?.(val as never)
    } catch (error) {
      // Keeps a throwing handler from disturbing the emitter. A promise that rejects later isn't
      // caught here, as nothing awaits it.
      console.error('execCommand:', error)
    }
  }

  function onStorageChange({ key, newValue }: StorageEvent): void {
    // Browsers send storage events to the other windows of the origin, so this is a choice made
    // elsewhere.
    if (key === deviceChoiceKey) void noteDevicesInUse()
    // The floating camera window writes this key when the teacher closes it.
    if (key === `CloseCamera_${state.user?.id}` && newValue) onCameraClosed()
  }

  /** The teacher has closed the floating camera. */
  function onCameraClosed(): void {
    // Sent over the bus rather than called directly, so the ordinary `EnableCamera` handler does
    // the work.
    eventBus.emit('LIVE_SETTING', { command: 'EnableCamera', val: { enable: false } })
    toast({ message: t('live.ClosedAvatarTip'), type: 'success', duration: 5000 })
  }

  // One object for the view's whole life, because `unsubscribe` finds it by identity.
  const subscriber = { execCommand, onStorageChange, onCameraClosed }
  const removeEmitterEvents = () => unsubscribe(subscriber)
  let isMounted = true
  onScopeDispose(() => {
    isMounted = false
    // Does nothing if the view has already called it, as an unlisted subscriber is ignored.
    removeEmitterEvents()
  })

  return {
    visibleVideoSetting,
    visiblePreview,
    visibleBackground,
    micVolumeEnergy,
    speakerVolumeEnergy,
    // A view that awaits something before calling this may already be gone; subscribing then would
    // leave an entry that its scope can no longer remove.
    initEmitterEvents: () => void (isMounted && subscribe(subscriber)),
    removeEmitterEvents,
  }
}
