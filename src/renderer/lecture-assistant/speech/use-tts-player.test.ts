// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { TTSState } from '@/shared/ai-constants'
import { FakeSpeechSocket } from './fake-speech-socket'
import { useTTSPlayer } from './use-tts-player'

const { replies } = vi.hoisted(() => ({ replies: { ok: true, tokens: 0 } }))
vi.mock('@/renderer/common/bridge', () => ({ bridge: {} }))
vi.mock('@/renderer/common/call-service', () => ({
  callService: () =>
    Promise.resolve({ ok: replies.ok, data: { appkey: 'app', taskId: 't', token: `t${++replies.tokens}` } }),
}))
vi.mock('./streamed-audio', () => ({
  StreamedAudio: class {
    append() {}
    complete() {}
  },
}))
vi.stubGlobal('WebSocket', FakeSpeechSocket)

let scope = effectScope()
const socket = () => FakeSpeechSocket.last
const container = document.createElement('audio')

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  scope = effectScope()
  FakeSpeechSocket.all.length = 0
  Object.assign(replies, { ok: true, tokens: 0 })
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

it('reads a reply in order while it grows, and ends the synthesis a second after its end', async () => {
  const { initTTS, execTTSTask } = scope.run(useTTSPlayer)!
  void initTTS({ container })
  execTTSTask('**函数', true)
  execTTSTask('的极限**描述了函数值的变化趋势，请看公式 ', true)
  expect(await initTTS()).toBe(false)
  await vi.advanceTimersByTimeAsync(0)
  socket().start('SynthesisStarted')
  execTTSTask('$\\frac{x^2+1}{x}', true)
  execTTSTask('$在无穷处的值。', true)
  execTTSTask('The limit', true)
  execTTSTask(' exists', true)
  await vi.advanceTimersByTimeAsync(5000)
  execTTSTask('', false)
  await vi.advanceTimersByTimeAsync(999)
  const texts = ['函数的极限描述了函数值的变化趋势，请看公式', '此式在无穷处的值。', 'The limit exists']
  expect(socket().sent).toEqual(['StartSynthesis', ...texts])
  await vi.advanceTimersByTimeAsync(1)
  expect(socket().sent.at(-1)).toBe('StopSynthesis')
})

it('reads the same wherever a reply is cut', async () => {
  const text =
    '# C# 9\n\n* **kwargs\n* 差为 10 - 3 = 7，**积**为2*3*4，且 x > 5。\n    * 用Py**Pandas**，[Cu(NH3)4](OH)2\n> *Homo sapiens*(智人)有 n*(n-1) 个，即 =$A2*$B$1\n"*Who is it?*" pho**to**graphy，*p<0.05，**p<0.01，***p<0.001\n像<u>&emsp;</u>的裙'
  const spoken =
    'C# 9 **kwargs 差为 10 - 3 = 7，积为2*3*4，且 x > 5。用PyPandas，[Cu(NH3)4](OH)2Homo sapiens(智人)有 n*(n-1) 个，即 =$A2*$B$1"Who is it?" photography，*p<0.05，**p<0.01，***p<0.001像的裙'
  for (let length = 1; length < 30; length++) {
    const { initTTS, execTTSTask } = scope.run(useTTSPlayer)!
    void initTTS({ container })
    await vi.advanceTimersByTimeAsync(0)
    socket().start('SynthesisStarted')
    for (let at = 0; at < text.length; at += length) execTTSTask(text.slice(at, at + length), true)
    execTTSTask('', false)
    expect(socket().sent.slice(1).join('').replace(/\s/g, '')).toBe(spoken.replace(/\s/g, ''))
  }
})

it('reads what stands before emphasis while that is still being written', async () => {
  const { initTTS, execTTSTask } = scope.run(useTTSPlayer)!
  void initTTS({ container })
  await vi.advanceTimersByTimeAsync(0)
  socket().start('SynthesisStarted')
  const before = '长方体的体积=长*宽*高，圆柱的体积=底面积*高，'
  execTTSTask(`${before}**这两个公式都`, true)
  expect(socket().sent.slice(1)).toEqual([before])
  execTTSTask('要记住**。', true)
  execTTSTask('', false)
  expect(socket().sent.slice(1)).toEqual([before, '这两个公式都要记住。'])
})

it('a star that begins nothing holds back no long line', async () => {
  const { initTTS, execTTSTask } = scope.run(useTTSPlayer)!
  void initTTS({ container })
  await vi.advanceTimersByTimeAsync(0)
  socket().start('SynthesisStarted')
  const line = `*注：${'这一行很长，'.repeat(40)}`
  execTTSTask(line, true)
  expect(socket().sent.slice(1)).toEqual([line])
})

it('starts anew after a start that failed, with another token if the service had refused', async () => {
  const player = scope.run(useTTSPlayer)!
  replies.ok = false
  expect(await player.initTTS({ container })).toBe(false)
  expect(player.TTSState.value).toBe(TTSState.CLOSED)

  replies.ok = true
  const refused = player.initTTS()
  await vi.advanceTimersByTimeAsync(0)
  socket().close()
  expect(await refused).toBe(false)
  expect(player.TTSState.value).toBe(TTSState.CLOSED)

  void player.initTTS()
  await vi.advanceTimersByTimeAsync(0)
  expect(socket().address).toMatch(/token=t3$/)
  socket().start('SynthesisStarted')
  expect(player.TTSState.value).toBe(TTSState.STARTED)
})
