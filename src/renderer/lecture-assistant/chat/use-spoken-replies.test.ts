// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { effectScope, nextTick, reactive, ref, shallowRef } from 'vue'
import { TTSPlayState } from '@/shared/ai-constants'
import type { Id } from '@/shared/records/id'
import { useSpokenReplies } from './use-spoken-replies'

/**
 * Vitest moves `vi.mock` above the imports, so the logs that its factories use have to be created
 * just as early.
 */
const { spoken, told, texts } = vi.hoisted(() => ({
  spoken: [] as string[],
  told: [] as string[],
  texts: [] as string[],
}))
vi.mock('@/renderer/common/bridge', () => ({
  bridge: {
    // `told` keeps the order of all messages, `texts` only the texts that are not empty.
    send(_channel: string, { op, data }: { op: string; data: { text?: string } }) {
      told.push(op)
      if (data.text) texts.push(data.text)
    },
  },
}))
vi.mock('../speech/use-tts-player', () => ({
  useTTSPlayer() {
    const config = reactive({
      playPerm: true,
      playToggle: true,
      playState: 0 as TTSPlayState,
      playRecord: null,
    })
    return {
      TTSAudioPlayConfig: config,
      isSynthesisStarted: ref(true),
      // An empty text is how the composable says that a reply is complete, logged as END.
      execTTSTask(text: string) {
        if (text) config.playState = TTSPlayState.PLAYING
        spoken.push(text || 'END')
      },
      // STOP is logged only if something was playing, so a needless stop leaves no trace.
      stopAudioPlay() {
        if (config.playState === TTSPlayState.PLAYING) spoken.push('STOP')
        config.playState = TTSPlayState.UNPLAYED
      },
      destroyTTS: () => spoken.push('FORGET'),
    }
  },
}))

const newChat = () => ({
  streaming: ref(false),
  streamingText: ref(''),
  streamingPatchText: shallowRef(''),
  streamReplyId: ref<Id | null>(1),
  streamingError: ref(''),
})

it('stays silent for the rest of a reply that was stopped, and reads the next one', async () => {
  const chat = newChat()
  const { stopAudioPlay } = effectScope().run(() => useSpokenReplies(chat, ref(null)))!
  chat.streaming.value = true
  chat.streamingPatchText.value = 'one'
  stopAudioPlay()
  chat.streamingPatchText.value = 'two'
  chat.streaming.value = false
  // Neither "two" nor END appears: the stop silences the pieces that follow and also the closing
  // call. `splice` empties the log for the next reply.
  expect(spoken.splice(0)).toEqual(['FORGET', 'one', 'STOP'])

  chat.streaming.value = true
  chat.streamingPatchText.value = 'three'
  // The teacher asks something else meanwhile.
  chat.streaming.value = false
  // Its watcher runs later in the tick, when `streaming` is true again, so this text is dropped.
  chat.streamingError.value = 'three'
  chat.streaming.value = true
  chat.streamingPatchText.value = 'four'
  // "three" is still playing when the next reply starts, so that start logs STOP where the first
  // one logged FORGET.
  expect(spoken).toEqual(['FORGET', 'three', 'END', 'STOP', 'four'])

  // The lesson page hears of the end last, or it would wait for more.
  await nextTick()
  told.length = 0
  chat.streaming.value = false
  chat.streamingError.value = 'The service cannot be reached'
  // The first StreamingEnd comes at once, the error's text with the next flush, and the second
  // StreamingEnd 100 ms after that, hence the wait.
  await vi.waitFor(() => expect(told).toHaveLength(3))
  expect(told).toEqual(['StreamingEnd', 'SendStreamingText', 'StreamingEnd'])
})

it('sends the lesson page the end of a reply that came faster than it was typed', async () => {
  const chat = newChat()
  effectScope().run(() => useSpokenReplies(chat, ref(null)))
  chat.streaming.value = true
  chat.streamingText.value = 'The answer'
  await nextTick()
  // Set, ended and cleared within one tick. The ordinary watcher would see only the empty text, so
  // the full one has to be sent by the synchronous watcher of `streaming`.
  chat.streamingText.value = 'The answer is four.'
  chat.streaming.value = false
  chat.streamingText.value = ''
  await nextTick()
  expect(texts.slice(-2)).toEqual(['The answer', 'The answer is four.'])
  expect(told.slice(-2)).toEqual(['SendStreamingText', 'StreamingEnd'])
})
