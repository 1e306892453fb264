import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { AddinStatusMap } from '@/shared/constants'
import type { IncomingMessage } from '@/shared/lesson-messages'
import { useStore } from '@/store'

export function useUnplayableToast(): (kind: string) => void {
  const { t } = useI18n()
  const toast = useToast()
  return kind => {
    const message = t(kind === 'audio' ? 'teacher.unabletoplayaudio' : 'teacher.unabletoplayvideo')
    toast({ message, type: 'warning', duration: 2000 })
  }
}

/** Plays and pauses the current slide's media for the presenter remote and the teacher's phone. */
export function useMediaControl() {
  const { state, dispatch } = useStore()
  const warn = useUnplayableToast()

  /** Returns whether playback was started. */
  function toggle(media: HTMLMediaElement): boolean {
    if (!media.dataset['src']) warn(media.localName)
    else if (!media.paused) media.pause()
    else {
      media.play().catch((error: DOMException) => error.name === 'AbortError' || warn(media.localName))
      return true
    }
    return false
  }

  function setVideoStatus(message: IncomingMessage<'videocontrol'>): void {
    if (!message.pptshapeid) return
    const box = document.querySelector(`[data-shape-id="${CSS.escape(String(message.pptshapeid))}"]`)
    const media = box?.querySelector('video') ?? box?.querySelector('audio')
    if (!media) {
      // The presentation program plays the media that are embedded in the file.
      if (state.addinStatus !== AddinStatusMap.NO) dispatch('sendAddinMsg', { ...message })
    } else if (toggle(media)) {
      dispatch('setSocketMsg', { ...message, op: 'videostatuschanged', status: 'play' })
    }
  }
  useLessonSession().onMessages({ videocontrol: setVideoStatus })

  function handlePresenterControlPlay(): void {
    const media = document.querySelector<HTMLMediaElement>('.slide-addin [data-type="media"]')
    if (media) toggle(media)
  }

  return { handlePresenterControlPlay }
}
