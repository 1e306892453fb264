import { eventBus } from '@/renderer/common/event-bus'
import { useTimers } from '@/renderer/common/use-timers'
import type { useStreamChat } from '@/renderer/features/chat/use-stream-chat'
import { removeHighlights } from '@/renderer/features/companion/highlight-spoken'
import { TTSPlayState } from '@/shared/ai-constants'
import type { Id } from '@/shared/records/id'
import { computed, toRaw, watch, type Ref } from 'vue'
import { sendMsgToMain } from '../messages'
import { useTTSPlayer } from '../speech/use-tts-player'

/** Between two texts: the first one's sound has to end. */
const gap = 350

type Chat = Pick<
  ReturnType<typeof useStreamChat>,
  'streaming' | 'streamingText' | 'streamingPatchText' | 'streamingError' | 'streamReplyId'
>

/** Reads replies aloud as they arrive, or later from their toolbar, and tells the lesson page both. */
export function useSpokenReplies(chat: Chat, player: Readonly<Ref<HTMLAudioElement | null>>) {
  const { streaming, streamingText, streamingPatchText, streamingError, streamReplyId } = chat
  const { after } = useTimers()
  const tts = useTTSPlayer()
  const { TTSAudioPlayConfig: config } = tts
  const speaks = () => config.playPerm && config.playToggle
  /** The teacher has stopped the voice or wants another text, so the rest of the reply stays silent. */
  let isSilenced = false

  function stopAudioPlay(record?: { id: Id }): void {
    if (config.playState === TTSPlayState.PLAYING) isSilenced = true
    tts.stopAudioPlay(record)
  }

  /** Before the microphone listens: also a reply of which nothing has been heard yet. */
  function silence(): void {
    isSilenced = true
    tts.stopAudioPlay()
  }

  /** `isStream`: the text goes on. */
  function playMsg({
    id,
    text,
    isStream = false,
  }: {
    id?: Id | null
    text: string
    isStream?: boolean
  }): void {
    if (!text) return
    if (!tts.isSynthesisStarted.value) void tts.initTTS({ container: player.value })
    tts.execTTSTask(text, isStream)
    config.playRecord = id ? { id, state: TTSPlayState.PLAYING } : null
  }

  function playAfterwards(message: { id: Id; text: string }): void {
    isSilenced = true
    if (config.playState !== TTSPlayState.PLAYING) return playMsg(message)
    tts.stopAudioPlay()
    after(gap, () => playMsg(message))
  }

  function stopMsgAudioPlay({ id }: { id: Id }): void {
    if (config.playRecord) config.playRecord = { id, state: TTSPlayState.PAUSE }
    stopAudioPlay({ id })
  }

  const handleToggleAudioPlay = () =>
    tts.toggleAudioPlay(config.playState === TTSPlayState.PLAYING ? TTSPlayState.PAUSE : TTSPlayState.PLAYING)

  const announceConfig = () =>
    sendMsgToMain({ op: 'TTSAudioPlayConfig', data: { TTSAudioPlayConfig: { ...toRaw(config) } } })
  watch(() => config.playState, announceConfig)

  const sendStreamingText = (text: string) =>
    text && sendMsgToMain({ op: 'SendStreamingText', data: { text } })
  const sendStreamingEnd = () => sendMsgToMain({ op: 'StreamingEnd', data: {} })
  // A new question ends one reply and starts the next in the same tick.
  watch(
    streaming,
    isStreaming => {
      if (isStreaming) {
        if (config.playState === TTSPlayState.PLAYING) tts.stopAudioPlay()
        // A text that the teacher has paused would take the reply's pieces, and stay silent.
        else tts.destroyTTS()
        isSilenced = false
        return
      }
      // The text that was still to be typed has just been added, and is cleared in this tick.
      sendStreamingText(removeHighlights(streamingText.value))
      sendStreamingEnd()
      if (speaks() && !isSilenced) tts.execTTSTask('', false)
    },
    { flush: 'sync' },
  )
  // Each piece counts, also two in one tick.
  watch(
    streamingPatchText,
    text => {
      if (streaming.value && speaks() && !isSilenced)
        playMsg({ id: streamReplyId.value, text, isStream: true })
    },
    { flush: 'sync' },
  )

  // The lesson page marks the spoken words itself.
  watch(
    computed(() => removeHighlights(streamingText.value)),
    sendStreamingText,
  )
  // It comes after the end of the reply. When the next one has begun, it is not wanted any more.
  watch(streamingError, text => {
    if (!text || streaming.value) return
    sendStreamingText(text)
    // Later, or the lesson page would see no change.
    after(100, sendStreamingEnd)
  })

  eventBus.handle('AI_ASSISTANT', {
    MsgPlay: playAfterwards,
    MsgAudioPlayStop: stopMsgAudioPlay,
    TTSAudioPlayToggle(wanted) {
      tts.toggleTTSAudioPlay(wanted)
      after(0, announceConfig)
    },
  })

  return { ...tts, stopAudioPlay, silence, handleToggleAudioPlay }
}
