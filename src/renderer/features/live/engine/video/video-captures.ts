import { captureScreen } from '@/renderer/common/capture/capture'
import { followCapture } from '@/renderer/common/capture/follow-capture'
import { onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import { followCamera } from './follow-camera'
import { VideoSource } from './video-source'

/** Chromium gives a screen a green cast when it shrinks it to less than half. */
const smallestScreenWidth = 960

/** Keeps camera and screen open as `wanted` says, until the current scope ends. */
export function useVideoCaptures(
  cameraId: () => string,
  onError: (source: 'camera' | 'screen', error: unknown) => void,
) {
  const wanted = reactive({
    camera: false,
    /** The capture id. */
    screen: false as string | false,
    /** How wide the sources are drawn. Capturing more only costs time. */
    cameraWidth: 0,
    screenWidth: 0,
  })
  const camera = new VideoSource()
  const screen = new VideoSource()
  const screenTrack = shallowRef<MediaStreamTrack>()
  const screenOpenings = ref(0)

  /** A source that fails or ends is switched off, so that switching it on tries again. */
  function lose(name: 'camera' | 'screen', error?: unknown): void {
    wanted[name] = false
    if (error) onError(name, error)
  }

  followCamera(camera, {
    isOn: () => wanted.camera,
    deviceId: cameraId,
    width: () => wanted.cameraWidth,
    onLost: error => lose('camera', error),
  })
  const screenToOpen = () => (wanted.screen ? { id: wanted.screen, opening: screenOpenings.value } : false)
  followCapture(screenToOpen, ({ id }) => captureScreen(id), {
    onTrack(track) {
      // Its display was unplugged or its window closed, and the class no longer sees it.
      track.onended = () => lose('screen', 'the capture has ended')
      screen.play(track)
      screenTrack.value = track
    },
    onError: error => lose('screen', error),
  })

  // Limiting the height as well would crop the picture.
  watch([screenTrack, () => wanted.screenWidth], ([track, width]) => {
    const max = Math.max(width, smallestScreenWidth)
    track?.applyConstraints({ width: { max }, frameRate: { max: 15 } }).catch(() => {})
  })
  watch(
    () => wanted.screen,
    id => id || screen.clear(),
  )
  onScopeDispose(() => [camera, screen].forEach(source => source.clear()))

  return { wanted, camera, screen, reopenScreen: () => void screenOpenings.value++ }
}
