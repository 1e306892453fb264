/*
 * Prepares the teacher's devices before a meeting. On mount it lists the microphones and cameras,
 * then shows the camera in the `preview` element if video is wanted. In `setting`, the `canEnable`
 * flags say what is available and `audio` and `video` say what the teacher wants; engine events
 * and the two toggles keep them up to date. The preview follows the wish for video and is stopped
 * on unmount.
 */
import { useEngineEvent } from '@/renderer/features/meeting/devices/use-engine-event'
import { EngineError } from '@/renderer/features/meeting/engine/engine-types'
import { getTrtcEngine, trtcEngine } from '@/renderer/features/meeting/engine/trtc-engine'
import { tryEngine } from '@/renderer/features/meeting/engine/try-engine'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { onBeforeUnmount, onMounted, reactive, type Ref } from 'vue'

/** Which devices exist, which the teacher wants on in the meeting, and the camera's picture in `preview`. */
export function useStartPreview(preview: Readonly<Ref<HTMLElement | null>>) {
  const { t } = useI18n()
  const toast = useToast()
  const setting = reactive({ canEnableMic: true, canEnableCamera: true, audio: true, video: true })

  const initDevices = () =>
    tryEngine('initDevices', async () => {
      const engine = getTrtcEngine()
      // An empty list means that there is no such device. The wishes in `audio` and `video` stay
      // as they are.
      setting.canEnableMic = (await engine.getMicDevicesList()).length > 0
      setting.canEnableCamera = (await engine.getCameraDevicesList()).length > 0
    })

  function previewCamera(on: boolean): void {
    void tryEngine('previewCamera', () => {
      // Stopping does nothing when there is no engine. Starting needs the preview element and is
      // skipped without one.
      if (!on) trtcEngine.value?.stopCameraDeviceTest()
      else if (preview.value) getTrtcEngine().startCameraDeviceTest(preview.value)
    })
  }

  // The lists first: read later, they would undo the mark of a camera that has been refused.
  async function init(): Promise<void> {
    await initDevices()
    if (setting.video) previewCamera(true)
  }

  async function onDeviceChange(): Promise<void> {
    // Read before `initDevices` overwrites it. The preview starts only when a camera appears where
    // there was none (false, then true); a change that leaves a camera available doesn't start it
    // again.
    const hadCamera = setting.canEnableCamera
    await initDevices()
    if (setting.video && setting.canEnableCamera && !hadCamera) previewCamera(true)
  }

  function toggleAudio(): void {
    if (setting.canEnableMic) setting.audio = !setting.audio
    else toast({ message: t('teacher.nomicdevice'), type: 'warning', duration: 3000 })
  }

  function toggleVideo(): void {
    if (!setting.canEnableCamera) return
    setting.video = !setting.video
    previewCamera(setting.video)
  }

  useEngineEvent('onError', (code, message) => {
    const key = `meeting.${code}` as const
    // A missing translation shows as an empty text or as the key itself. The bare code then takes
    // its place, as in `7(message)` for an untranslated code 7.
    const text = t(key)
    toast({ message: `${text && text !== key ? text : code}(${message})`, type: 'error', duration: 3000 })
    // A refused device may still be listed, so the refusal is recorded here and holds until the
    // lists are read again.
    if (code === EngineError.microphoneDenied) setting.canEnableMic = false
    if (code === EngineError.cameraDenied) setting.canEnableCamera = false
  })
  // From the microphone test of the device settings.
  useEngineEvent('onTestMicVolume', () => (setting.audio = true))
  useEngineEvent('onDeviceChange', () => void onDeviceChange())

  onMounted(init)
  // With video off, `toggleVideo` has already stopped the preview.
  onBeforeUnmount(() => setting.video && previewCamera(false))

  return { setting, init, toggleAudio, toggleVideo }
}
