// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { eventBus } from '@/renderer/common/event-bus'
import { FakeSpeechSocket } from './fake-speech-socket'
import type { SoundChunk } from './microphone-recorder'
import { useSpeechRecognition } from './use-speech-recognition'
import type { HeardSentence } from './use-voice-commands'

/**
 * Mock factories are hoisted above the imports, so the state they share with the tests has to be
 * hoisted too. `told` takes both bridge messages and service calls, which lets a test check their
 * order across the two.
 */
const { told, replies, microphone, devices } = vi.hoisted(() => ({
  told: [] as string[],
  replies: { ok: true, intent: '其他', delay: 0 },
  microphone: {} as { onprogress?: (chunk: SoundChunk) => void; isRecording?: boolean },
  devices: { list: [{ kind: 'audioinput' }], change: () => {} },
}))
vi.mock('@/renderer/common/bridge', () => ({
  bridge: {
    invoke: () => Promise.resolve('granted'),
    send: (_channel: string, { op, data }: { op: string; data: { key?: string } }) =>
      told.push(data.key ?? op),
  },
}))
vi.mock('@/renderer/common/call-service', () => ({
  callService: (_method: string, address: string) => {
    told.push(address.replace(/.*\//, ''))
    const { ok, intent, delay } = replies
    // One reply serves all addresses; each caller picks its own fields. The socket address carries
    // a credential so that the reconnect test can look for it in the log.
    const data = { taskId: 't', metingJoinUrl: 'wss://speech/?mc=secret', fileIndex: 1, intent }
    const reply = { ok, data }
    // `reply` is handed to `resolve` by the timer. It was built at the call, so changing `replies`
    // later does not alter an answer under way.
    return delay ? new Promise(resolve => setTimeout(resolve, delay, reply)) : Promise.resolve(reply)
  },
}))
vi.mock('./microphone-recorder', () => ({
  MicrophoneRecorder: class {
    constructor() {
      const record = (isRecording: boolean) => () =>
        Promise.resolve(void (microphone.isRecording = isRecording))
      const [open, close] = [record(true), record(false)]
      // Returning an object from the constructor replaces the instance. The code under test thus
      // sets `onprogress` on the shared `microphone`, where `sound` can call it.
      return Object.assign(microphone, { start: open, changeMicrophone: open, stop: close, destroy: close })
    }
  },
}))
vi.stubGlobal('WebSocket', FakeSpeechSocket)
// There is no `getUserMedia`: the bridge grants access, so `startMicrophone` does not ask. The
// listener is kept so that a test can fire a device change by hand.
vi.stubGlobal('navigator', {
  mediaDevices: {
    enumerateDevices: () => Promise.resolve(devices.list),
    addEventListener: (_name: string, listener: () => void) => (devices.change = listener),
    removeEventListener: () => {},
  },
})

const prompts: string[] = []
// Subscribed once for all tests. Prompts and command keys share a list, so an expectation also
// shows that the other kind did not occur.
eventBus.on('AI_ASSISTANT', message => {
  if (message.command === 'SubmitPrompt') prompts.push(message.val.prompt)
  if (message.command === 'ExecSpeechCommand') prompts.push(message.val.key)
})

let scope = effectScope()
/**
 * Grows with each `hear`, so two calls are two sentences whose texts add up, not two versions of
 * one.
 */
let index = 0
/**
 * A function, because each reconnect puts another socket last.
 */
const socket = () => FakeSpeechSocket.last
const sound = (...bytes: number[]) => microphone.onprogress!({ vol: 5, pcm: new Uint8Array(bytes) })
const hear = (result: string) => socket().tell('TranscriptionResultChanged', { index: ++index, result })

async function listen() {
  const recognizedInstructionSet = ref<HeardSentence[]>([])
  const speech = scope.run(() => useSpeechRecognition({ recognizedInstructionSet, isAwake: ref(false) }))!
  await speech.initSpeech()
  socket().start('TranscriptionStarted')
  return { ...speech, recognizedInstructionSet }
}

/** The service ends the transcription as it was asked to, and takes the next one. */
async function freshTranscription() {
  socket().tell('TranscriptionCompleted')
  // The close ends the wait in `restart`, which would otherwise last until its 3 s timeout.
  socket().close()
  // Lets the pending promises run, so that the new socket exists before it is told to start.
  await vi.advanceTimersByTimeAsync(0)
  socket().start('TranscriptionStarted')
}

beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  scope = effectScope()
  Object.assign(replies, { ok: true, delay: 0 })
  // Emptied in place, since the mocks and the bus listener hold these very arrays.
  for (const list of [told, prompts, FakeSpeechSocket.all]) list.length = 0
})
afterEach(() => {
  // Stopped before the real timers return, so that cleaning up still meets the fake ones.
  scope.stop()
  vi.useRealTimers()
})

it('submits what was said after the wake word once the teacher is silent for 3.5 s', async () => {
  const { enableWakeUp, speechInputText } = await listen()
  hear('上课')
  enableWakeUp()
  // Spoken while the old transcription is ending: it must wait and reach the fresh one, right
  // after the start command.
  sound(1, 2)
  expect(socket().sent).toEqual(['StartTranscription', 'StopTranscription'])
  await freshTranscription()
  expect(socket().sent).toEqual(['StartTranscription', 1, 2])

  hear('请解释')
  await vi.advanceTimersByTimeAsync(3400)
  hear('函数的极限')
  await vi.advanceTimersByTimeAsync(3400)
  // 6.8 s have passed since the first sentence, but only 3.4 s since the second, which began the
  // silence anew.
  expect(prompts).toEqual([])
  expect(speechInputText.value).toBe('请解释函数的极限')
  // Drops the messages of waking up, so that the order below covers the submission alone.
  told.length = 0
  await vi.advanceTimersByTimeAsync(100)
  expect(prompts).toEqual(['请解释函数的极限'])
  expect(told).toEqual(['Thinking', 'intent-recognize', 'EndWakeUp', 'EndThinking'])
})

// The service names an intent, which becomes a command key. A remark without a known intent leads
// to nothing, whereas a request is submitted even if the service refuses to classify it.
it.for([
  { text: '大声一点', intent: '其他', expected: [] },
  { text: '点个名吧', intent: '开启随机点名', expected: ['OpenRollCall'] },
  { text: '请解释函数的极限', ok: false, expected: ['请解释函数的极限'] },
])('understands "$text" as $expected', async ({ text, expected, ok = true, intent = '' }) => {
  const { enableWakeUp } = await listen()
  Object.assign(replies, { ok, intent })
  enableWakeUp()
  await freshTranscription()
  hear(text)
  await vi.advanceTimersByTimeAsync(3500)
  expect(prompts).toEqual(expected)
})

it('stops thinking, and drops the late answer, once the teacher asks again', async () => {
  const { enableWakeUp } = await listen()
  enableWakeUp()
  await freshTranscription()
  hear('请解释函数的极限')
  // Set only now, because a delay would also hold up the calls made by `listen`.
  replies.delay = 8000
  await vi.advanceTimersByTimeAsync(3500)
  told.length = 0
  enableWakeUp()
  expect(told).toEqual(['EndThinking'])
  // The answer was asked for just before, so it arrives within these 8 s.
  await vi.advanceTimersByTimeAsync(8000)
  expect(prompts).toEqual([])
})

it('sleeps again 30 s after the last wake word', async () => {
  const { enableWakeUp } = await listen()
  enableWakeUp()
  await freshTranscription()
  await vi.advanceTimersByTimeAsync(20_000)
  enableWakeUp()
  // 49 s after the first wake word but 29 s after the second, which must have restarted the 30 s.
  await vi.advanceTimersByTimeAsync(29_000)
  expect(told).not.toContain('EndWakeUp')
  await vi.advanceTimersByTimeAsync(1000)
  expect(told).toContain('EndWakeUp')
  expect(told).not.toContain('Thinking')
})

it('lets a question in the input panel be spoken at leisure, also right after a wake word', async () => {
  const { enableWakeUp, startSpeechInput, speechInputText } = await listen()
  enableWakeUp()
  await freshTranscription()
  void startSpeechInput()
  await freshTranscription()
  hear('请问函数的极限')
  // Longer than both the 3.5 s of silence and the 30 s of being awake, so neither limit may apply
  // here.
  await vi.advanceTimersByTimeAsync(40_000)
  expect(prompts).toEqual([])
  expect(speechInputText.value).toBe('请问函数的极限')
})

it('tells sentences apart after a reconnect, when the service numbers them from 1 again', async () => {
  const { startSpeechInput, speechInputText } = await listen()
  const ids: number[] = []
  const stop = eventBus.on('AI_ASSISTANT', ({ command, val }) => {
    if (command === 'SpeechResultChanged') ids.push(val.id)
  })
  function say(result: string) {
    socket().tell('SentenceBegin', { index: 1, time: 0 })
    socket().tell('TranscriptionResultChanged', { index: 1, result })
  }
  void startSpeechInput()
  await freshTranscription()
  say('请解释')
  socket().close()
  // The client tries again only when sound arrives and 3 s have passed since its last attempt,
  // hence the wait and then the sound.
  await vi.advanceTimersByTimeAsync(3000)
  sound(1)
  socket().start('TranscriptionStarted')
  say('函数的极限')
  stop()
  expect(speechInputText.value).toBe('请解释函数的极限')
  // Both sentences had index 1, so the ids cannot be the service's own numbers.
  expect(new Set(ids).size).toBe(2)
})

it('reports as late what was said during an outage, except for the last 5 s', async () => {
  await listen()
  const late: (boolean | undefined)[] = []
  const stop = eventBus.on('AI_ASSISTANT', ({ command, val }) => {
    if (command === 'SpeechResultChanged') late.push(val.isLate)
  })
  socket().close()
  await vi.advanceTimersByTimeAsync(3000)
  // 7 chunks of 32,000 bytes at 32 bytes per millisecond are 7000 ms of waiting sound. Less the
  // 5000 ms allowed, results before 2000 ms are late: 1000 and 1900, but not 2100.
  for (let second = 0; second < 7; second++) sound(...Array<number>(32_000).fill(0))
  socket().start('TranscriptionStarted')
  for (const time of [1000, 1900, 2100])
    socket().tell('TranscriptionResultChanged', { index: 1, result: '下一页', time })
  stop()
  expect(late).toEqual([true, true, false])
})

it('forgets a command that nobody carried out, so that later ones act', async () => {
  const { recognizedInstructionSet } = await listen()
  recognizedInstructionSet.value.push({ id: 1 })
  await vi.advanceTimersByTimeAsync(0)
  expect(recognizedInstructionSet.value).toEqual([])
})

it('hears again when the service had refused a task, or the microphone was pulled and plugged in at once', async () => {
  replies.ok = false
  await scope
    .run(() => useSpeechRecognition({ recognizedInstructionSet: ref([]), isAwake: ref(false) }))!
    .initSpeech()
  expect(FakeSpeechSocket.all).toHaveLength(0)
  replies.ok = true
  await vi.advanceTimersByTimeAsync(20_000)
  expect(FakeSpeechSocket.all).toHaveLength(1)

  // Empties the list the mock returns and keeps the entry, which is put back below.
  const [input] = devices.list.splice(0)
  devices.change()
  await vi.advanceTimersByTimeAsync(500)
  expect(microphone.isRecording).toBe(false)
  devices.list.push(input!)
  devices.change()
  // The second change fell into the 2 s guard. 500 + 1500 ms bring its end, when the remembered
  // change starts the recorder.
  await vi.advanceTimersByTimeAsync(1500)
  expect(microphone.isRecording).toBe(true)
})

it('replaces a connection through which nothing leaves any more', async () => {
  await listen()
  // Past the retry pause, so that the replacement may be opened at once.
  await vi.advanceTimersByTimeAsync(3000)
  sound(1)
  expect(FakeSpeechSocket.all).toHaveLength(1)
  // Above the limit of 320,000 unsent bytes. The next chunk closes this socket and is queued for
  // the new one, while chunk 1 is not sent again.
  socket().bufferedAmount = 400_000
  sound(2)
  socket().start('TranscriptionStarted')
  expect(FakeSpeechSocket.all).toHaveLength(2)
  expect(socket().sent).toEqual(['StartTranscription', 2])
})

it('reconnects with pauses while the service is away, and then sends the last half minute in order', async () => {
  const { enableWakeUp } = await listen()
  enableWakeUp()
  socket().close()
  await vi.advanceTimersByTimeAsync(0)
  const lost = socket()
  lost.close()
  // 600 chunks of 85 ms make 51 s, with every socket closed again. Attempts 3 s apart are at most
  // 17, which with the two sockets before stays below 20.
  for (let n = 0; n < 600; n++) {
    sound(n % 200)
    await vi.advanceTimersByTimeAsync(85)
    socket().close()
  }
  expect(FakeSpeechSocket.all.length).toBeLessThan(20)

  await vi.advanceTimersByTimeAsync(3000)
  sound(200)
  socket().start('TranscriptionStarted')
  sound(201)
  // The start command, the 350 chunks the queue holds, and the one sent directly after the start.
  expect(socket().sent).toHaveLength(1 + 350 + 1)
  // The loop ends with 599 % 200 = 199, so 200 and 201 occur once each and prove the order.
  expect(socket().sent.slice(-4)).toEqual([198, 199, 200, 201])
  expect(vi.mocked(console.log).mock.calls.flat().join()).not.toContain('secret')
})

it('says so while nothing can be transcribed, although the microphone works', async () => {
  replies.ok = false
  const { initSpeech, cannotHear } = scope.run(() =>
    useSpeechRecognition({ recognizedInstructionSet: ref([]), isAwake: ref(false) }),
  )!
  await initSpeech()
  // Sound is fed first, so that the answer is about a working microphone.
  const hears = () => (sound(1), !cannotHear.value)
  expect(hears()).toBe(false)
  replies.ok = true
  await vi.advanceTimersByTimeAsync(20_000)
  socket().start('TranscriptionStarted')
  await vi.advanceTimersByTimeAsync(0)
  expect(hears()).toBe(true)

  socket().close()
  await vi.advanceTimersByTimeAsync(3000)
  sound(1)
  // Closed before the service confirmed, so the attempt fails. The close above hit a connection
  // already confirmed, whose promise could no longer reject.
  socket().close()
  await vi.advanceTimersByTimeAsync(0)
  expect(hears()).toBe(false)
})
