import { captureCamera, listDevices } from '@/renderer/common/capture/capture'
import { ref, watch } from 'vue'
import type { VideoSource } from './video-source'

const frameRate = { ideal: 15, max: 15 }
const smallFormat = { width: { ideal: 640 }, height: { ideal: 360 }, frameRate }
const largeFormat = { width: { ideal: 1280 }, height: { ideal: 720 }, frameRate }

/** Generous for the request itself, which may wait for the system's permission prompt. */
const openTimeout = 15_000
const firstFrameTimeout = 5000
const reopenDelay = 500
const maxRetries = 3

interface CameraWish {
  isOn: () => boolean
  deviceId: () => string
  /** How wide it is drawn. */
  width: () => number
  /** Without an error it was unplugged. */
  onLost: (error?: unknown) => void
}

/** Feeds the source from the camera until the current scope ends. One that ends or stays dark is opened again. */
export function followCamera(source: VideoSource, { isOn, deviceId, width, onLost }: CameraWish): void {
  const attempt = ref(0)
  let retries = 0
  watch(isOn, () => (retries = 0))

  function retry(): void {
    console.log('[live] the camera gives no picture')
    if (++retries > maxRetries) onLost('no picture')
    else attempt.value++
  }

  const isLarge = () => width() > 1.2 * smallFormat.width.ideal
  watch(
    () => isOn() && `${attempt.value} ${isLarge()} ${deviceId()}`,
    async (wish, _previous, onCleanup) => {
      if (!wish) return source.clear()
      let isStale = false
      let opened: MediaStreamTrack | undefined
      let timer = setTimeout(retry, openTimeout)
      onCleanup(() => {
        isStale = true
        clearTimeout(timer)
        opened?.stop()
      })

      /** No other camera may take the place of one that was unplugged. */
      async function onEnded(id?: string): Promise<void> {
        const cameras = await listDevices('videoinput').catch(() => [])
        if (isStale) return
        if (cameras.some(camera => camera.deviceId === id)) retry()
        else onLost()
      }

      try {
        const track = await captureCamera(deviceId(), isLarge() ? largeFormat : smallFormat)
        if (isStale) return track.stop()
        opened = track
        clearTimeout(timer)
        timer = setTimeout(retry, firstFrameTimeout)
        const id = track.getSettings().deviceId
        track.onended = () => {
          clearTimeout(timer)
          timer = setTimeout(() => void onEnded(id), reopenDelay)
        }
        source.play(track, () => {
          if (track.readyState !== 'live') return
          clearTimeout(timer)
          retries = 0
        })
      } catch (error) {
        if (!isStale) onLost(error)
      }
    },
  )
}
