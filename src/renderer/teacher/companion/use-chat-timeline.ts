/*
 * Holds the state of a question and its reply, fed through `messages`: a prompt resets and shows
 * the timeline, streamed text replaces what was there, and the end just lowers `streaming`. The
 * subtitle highlight reads the same two refs, and its time comes back out in `shown`.
 */
import type { ProcessHandlers } from '@/renderer/common/process-messages'
import { useTTSSubtitleHighlight } from '@/renderer/features/companion/use-tts-subtitle-highlight'
import { reactive, ref } from 'vue'

/** A spoken question, the reply as it comes, and the words that are being read aloud. */
export function useChatTimeline() {
  const visibleChatTimeline = ref(false)
  const promptSentence = ref('')
  const streaming = ref(false)
  const streamingText = ref('')
  /** Each question gets a timeline of its own. */
  const promptCount = ref(0)
  const highlight = useTTSSubtitleHighlight({ streaming, streamingText })

  // Leaves the subtitles alone, unlike closing.
  function hide(): void {
    visibleChatTimeline.value = false
    streamingText.value = ''
  }

  function handleCloseChatTimeline(): void {
    hide()
    highlight.clearSubtitles()
  }

  const messages = {
    SubmitPrompt({ prompt }) {
      // Comes first, or the new question would stand above the previous reply until new text
      // arrives.
      handleCloseChatTimeline()
      promptSentence.value = prompt
      promptCount.value++
      visibleChatTimeline.value = true
    },
    SendStreamingText({ text }) {
      streaming.value = true
      streamingText.value = text
    },
    StreamingEnd: () => (streaming.value = false),
    TTSPlayTimeupdate: highlight.updateTextHighlight,
    TTSPlaySubtitles: highlight.updateSubtitles,
  } satisfies ProcessHandlers<'main'>

  return {
    visibleChatTimeline,
    hide,
    handleCloseChatTimeline,
    messages,
    /** What the timeline shows. */
    shown: reactive({
      key: promptCount,
      prompt: promptSentence,
      streaming,
      streamingText,
      currentTime: highlight.currentTime,
    }),
  }
}
