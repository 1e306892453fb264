import { captureCamera, captureScreen } from '@/renderer/common/capture/capture'
import { followCapture } from '@/renderer/common/capture/follow-capture'
import { useTimers } from '@/renderer/common/use-timers'
import { onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import { VideoSource } from './video-source'

const frameRate = { ideal: 15, max: 15 }
const smallCamera = { width: { ideal: 640 }, height: { ideal: 360 }, frameRate }
const largeCamera = { width: { ideal: 1280 }, height: { ideal: 720 }, frameRate }
/** Chromium gives a screen a green cast when it shrinks it to less than half. */
const smallestScreenWidth = 960

const firstFrameTimeout = 5000
const reopenDelay = 500
const maxRetries = 3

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

  /** A source that fails is switched off, so that switching it on tries again. */
  const failure = (name: 'camera' | 'screen') => (error: unknown) => {
    wanted[name] = false
    onError(name, error)
  }

  // A camera that is opened while it is still closing ends at once or stays dark, without an error.
  const { after } = useTimers()
  const attempt = ref(0)
  let retries = 0
  let current: MediaStreamTrack | undefined

  function playCamera(track: MediaStreamTrack): void {
    let hasDelivered = false
    function reopen(): void {
      if (track !== current || !wanted.camera) return
      current = undefined
      console.log('[live] the camera gives no picture:', track.readyState)
      track.stop()
      if (++retries > maxRetries) failure('camera')('no picture')
      else after(reopenDelay, () => current ?? attempt.value++)
    }
    current = track
    // After its first picture, an end means that it was unplugged. No other camera may take its place unasked.
    track.onended = () => (hasDelivered ? (wanted.camera = false) : reopen())
    after(track.readyState === 'ended' ? 0 : firstFrameTimeout, () => hasDelivered || reopen())
    camera.play(track, () => {
      hasDelivered = true
      retries = 0
    })
  }

  const isLarge = () => wanted.cameraWidth > 1.2 * smallCamera.width.ideal
  followCapture(
    () => wanted.camera && `${attempt.value} ${isLarge()} ${cameraId()}`,
    () => {
      current = undefined
      return captureCamera(cameraId(), isLarge() ? largeCamera : smallCamera)
    },
    { onTrack: playCamera, onError: failure('camera') },
  )
  followCapture(() => wanted.screen, captureScreen, {
    onTrack(track) {
      track.onended = () => (wanted.screen = false)
      screen.play(track)
      screenTrack.value = track
    },
    onError: failure('screen'),
  })

  // Limiting the height as well would crop the picture.
  watch([screenTrack, () => wanted.screenWidth], ([track, width]) => {
    const max = Math.max(width, smallestScreenWidth)
    track?.applyConstraints({ width: { max }, frameRate: { max: frameRate.max } }).catch(() => {})
  })
  watch(
    () => wanted.camera,
    isOn => (isOn ? (retries = 0) : camera.clear()),
  )
  watch(
    () => wanted.screen,
    id => id || screen.clear(),
  )
  onScopeDispose(() => [camera, screen].forEach(source => source.clear()))

  return { wanted, camera, screen }
}
