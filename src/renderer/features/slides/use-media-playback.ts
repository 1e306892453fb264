import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'

/** Starts and pauses a slide's players, and tells the teacher when one can't play. */
export function useMediaPlayback() {
  const { t } = useI18n()
  const toast = useToast()

  function warn(kind: string): void {
    const message = t(kind === 'audio' ? 'teacher.unabletoplayaudio' : 'teacher.unabletoplayvideo')
    toast({ message, type: 'warning', duration: 2000 })
  }

  /** Returns whether playback was started. */
  function toggle(media: HTMLMediaElement): boolean {
    if (!media.dataset['src']) warn(media.localName)
    else if (!media.paused) media.pause()
    else {
      play(media).catch((error: DOMException) => error.name === 'AbortError' || warn(media.localName))
      return true
    }
    return false
  }

  /** Tries the video's own source, then `fallback`. The button that was pressed disappears; its keys are the player's. */
  async function playVideo(video: HTMLVideoElement, fallback?: string): Promise<void> {
    video.focus()
    if (video.src && (await start(video))) return
    if (fallback) {
      video.src = fallback
      if (await start(video)) return
    }
    warn('video')
  }

  return { warn, toggle, playVideo }
}

/** A source that could not be loaded, or broke off, is tried again. */
function play(media: HTMLMediaElement): Promise<void> {
  const { error, currentTime } = media
  if (error) {
    media.load()
    media.currentTime = currentTime
  }
  return media.play()
}

/** Resolves to false only if the source can't be played; a pause that interrupts the start is no failure. */
const start = (video: HTMLVideoElement) =>
  play(video).then(
    () => true,
    (error: DOMException) => error.name === 'AbortError',
  )
