import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useMediaPlayback } from '@/renderer/features/slides/use-media-playback'
import { AddinStatusMap } from '@/shared/constants'
import type { IncomingMessage } from '@/shared/lesson-messages'
import { useStore } from '@/store'

/** Plays and pauses the current slide's media for the presenter remote and the teacher's phone. */
export function useMediaControl() {
  const { state, dispatch } = useStore()
  const { toggle } = useMediaPlayback()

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
