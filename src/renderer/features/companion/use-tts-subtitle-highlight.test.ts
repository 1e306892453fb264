// @vitest-environment jsdom
import type { ChatMessage } from '@/shared/records/ai'
import { expect, it } from 'vitest'
import { effectScope, ref } from 'vue'
import { useTTSSubtitleHighlight } from './use-tts-subtitle-highlight'

// Without a play record the last message counts as the one being read, so pushing a message moves
// the reading on.
it('marks words in one reply only, also after the voice was cut short', () => {
  const msgList = ref([{ id: 1, content: '动量守恒' }] as ChatMessage[])
  const scope = effectScope()
  const { updateSubtitles, testHighlight } = scope.run(() =>
    useTTSSubtitleHighlight({ streaming: ref(false), streamingText: ref(''), msgList }),
  )!
  updateSubtitles({ subtitles: [{ index: 0, text: '动量', begin: 100 }] })
  // 0.2 seconds become 200 ms, which is past the 100 ms at which the piece begins.
  testHighlight(0.2)
  msgList.value.push({ id: 2, content: '动量是矢量' } as ChatMessage)
  // Clears the mark in message 1 at once, before the delayed removal is due.
  testHighlight(0.2)
  expect(msgList.value.map(({ content }) => content)).toEqual([
    '动量守恒',
    '<span class="highlight">动量</span>是矢量',
  ])
  scope.stop()
})
