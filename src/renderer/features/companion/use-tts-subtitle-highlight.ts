import type { ChatMessage, SpeechSubtitle, TTSAudioPlayConfig } from '@/shared/records/ai'
import { sameId, type Id } from '@/shared/records/id'
import { ref, type Ref } from 'vue'
import { useTimers } from '@/renderer/common/use-timers'
import { highlightSpoken, removeHighlights } from './highlight-spoken'

/**
 * Marks the spoken words in the reply that is read aloud: in `streamingText` while it streams, afterwards in its
 * message. Without `msgList` it is always `streamingText`.
 */
export function useTTSSubtitleHighlight(options: {
  /** Names the message that is read; without it, it is the last one. */
  TTSAudioPlayConfig?: Readonly<TTSAudioPlayConfig>
  streaming: Ref<boolean>
  streamingText: Ref<string>
  msgList?: Ref<ChatMessage[]>
}) {
  const { streaming, streamingText, msgList } = options
  const subtitles = ref<SpeechSubtitle[]>([])
  /** In milliseconds. */
  const currentTime = ref(0)
  const found: number[] = []
  const timers = useTimers()
  let cancelRemoval = () => {}

  function updateSubtitles({ subtitles: pieces }: { subtitles: SpeechSubtitle[] }): void {
    for (const piece of pieces) {
      const place = subtitles.value.findIndex(({ index }) => index === piece.index)
      if (place < 0) subtitles.value.push(piece)
      else subtitles.value[place] = piece
    }
  }

  function clearSubtitles(): void {
    subtitles.value = []
    found.length = 0
  }

  function changeMessage(id: Id | undefined, change: (content: string) => string): void {
    const place = msgList?.value.findIndex(message => sameId(message.id, id)) ?? -1
    const message = msgList?.value[place]
    const content = message && change(message.content)
    if (message && content !== undefined && content !== message.content) {
      msgList!.value[place] = { ...message, content }
    }
  }

  function updateTextHighlight({ currentTime: seconds }: { currentTime?: number }): void {
    if (!seconds) return
    currentTime.value = seconds * 1000
    const highlight = (text: string) =>
      highlightSpoken(text, { subtitles: subtitles.value, time: currentTime.value, found })
    if (msgList?.value.length && !streaming.value) {
      const id = options.TTSAudioPlayConfig?.playRecord?.id ?? msgList.value.at(-1)!.id
      removeMarks(id)
      changeMessage(id, highlight)
    } else if (streamingText.value) {
      removeMarks()
      streamingText.value = highlight(streamingText.value)
    }
    cancelRemoval()
    cancelRemoval = timers.after(1000, removeWordHighlight)
  }

  /** Also where the reply was marked while it streamed and has become a message since. */
  function removeWordHighlight(): void {
    cancelRemoval()
    streamingText.value = removeHighlights(streamingText.value)
    removeMarks()
  }

  /** The page scrolls to the first mark, which may be one of an earlier reply whose voice was cut short. */
  function removeMarks(except?: Id): void {
    for (const { id } of msgList?.value ?? []) if (!sameId(id, except)) changeMessage(id, removeHighlights)
  }

  return {
    subtitles,
    currentTime,
    updateSubtitles,
    updateTextHighlight,
    removeWordHighlight,
    clearSubtitles,
    /** Marks the words as if the playback were at that time. */
    testHighlight: (seconds: number) => updateTextHighlight({ currentTime: seconds }),
  }
}
