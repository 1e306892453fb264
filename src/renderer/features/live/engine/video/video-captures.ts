import { captureCamera, captureScreen } from '@/renderer/common/capture/capture'
import { followCapture } from '@/renderer/common/capture/follow-capture'
import { onScopeDispose, reactive, shallowRef, watch } from 'vue'
import { VideoSource } from './video-source'

const frameRate = { ideal: 15, max: 15 }
const smallCamera = { width: { ideal: 640 }, height: { ideal: 360 }, frameRate }
const largeCamera = { width: { ideal: 1280 }, height: { ideal: 720 }, frameRate }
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

  /** A source that fails or ends is switched off, so that switching it on tries again. */
  const handlers = (name: 'camera' | 'screen', source: VideoSource) => ({
    onTrack(track: MediaStreamTrack) {
      track.onended = () => (wanted[name] = false)
      source.play(track)
      if (name === 'screen') screenTrack.value = track
    },
    onError(error: unknown) {
      wanted[name] = false
      onError(name, error)
    },
  })

  const isLarge = () => wanted.cameraWidth > 1.2 * smallCamera.width.ideal
  followCapture(
    () => wanted.camera && `${isLarge()} ${cameraId()}`,
    () => captureCamera(cameraId(), isLarge() ? largeCamera : smallCamera),
    handlers('camera', camera),
  )
  followCapture(() => wanted.screen, captureScreen, handlers('screen', screen))

  // Limiting the height as well would crop the picture.
  watch([screenTrack, () => wanted.screenWidth], ([track, width]) => {
    const max = Math.max(width, smallestScreenWidth)
    track?.applyConstraints({ width: { max }, frameRate: { max: frameRate.max } }).catch(() => {})
  })
  watch(
    () => wanted.camera,
    isOn => isOn || camera.clear(),
  )
  watch(
    () => wanted.screen,
    id => id || screen.clear(),
  )
  onScopeDispose(() => [camera, screen].forEach(source => source.clear()))

  return { wanted, camera, screen }
}
