import type { MicrophoneLevel } from '@/shared/process-messages'
import type { SpokenSentence } from '@/shared/records/ai'
import { onScopeDispose, ref, type Ref } from 'vue'
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { sleep } from '@/renderer/common/common-utils'
import { eventBus } from '@/renderer/common/event-bus'
import { useTimers } from '@/renderer/common/use-timers'
import { sendMsgToMain } from '../messages'
import type { SoundChunk } from './microphone-recorder'
import { SpeechTranscriberClient, type TranscribedSentence } from './speech-transcriber-client'
import { useMicrophone } from './use-microphone'
import { useSpeechTask } from './use-speech-task'
import type { HeardSentence } from './use-voice-commands'
import { useWakeUp } from './use-wake-up'

/** Without a task the companion hears nothing, so one that was refused is asked for again. */
const taskRetryPause = 20_000
/** `sentences` keeps the latest ones only: a lesson has thousands. */
const maxSentences = 100

/**
 * Listens to the lesson: transcribes it, saves each finished sentence, and finds out what is wanted after a wake word.
 * `recognizedInstructionSet` and `isAwake` come from `useVoiceCommands`.
 */
export function useSpeechRecognition({
  recognizedInstructionSet,
  isAwake,
}: {
  recognizedInstructionSet: Ref<HeardSentence[]>
  isAwake: Ref<boolean>
}) {
  /** The text of the latest result. */
  const sentence = ref('')
  const sentences = ref<TranscribedSentence[]>([])
  /** Results are collected in `speechInputText`. */
  const enableSpeechInput = ref(true)
  const speechInputText = ref('')
  const { after } = useTimers()
  const { task, heartbeatTimer, createTask, stopTask } = useSpeechTask(() => isOver || void startTask())
  let transcriber: SpeechTranscriberClient | undefined
  let current: SpokenSentence = { id: 0 }
  let isOver = false
  let cancelTaskRetry = () => {}

  // ── Sound ─────────────────────────────────────────────────────────────────────────────────────────────

  let chunks = 0
  /** The level that the lesson page knows. An unchanged one, as in silence, would only keep that page busy. */
  let told: MicrophoneLevel | undefined

  function tellVolume(exactVolume: number): void {
    const volume = Math.round(10 * exactVolume) / 10
    const cannotTranscribe = cannotHear.value !== undefined
    if (told?.volume === volume && told.cannotTranscribe === cannotTranscribe) return
    told = { regular: true, volume, cannotTranscribe }
    sendMsgToMain({ op: 'SpeechVolume', data: told })
  }

  /** The text about what is missing: a microphone, or the service that transcribes its sound. */
  const cannotHear = ref<'AI.CannotHear' | 'AI.CannotTranscribe'>()

  function onMicrophoneFailure(): void {
    cannotHear.value = 'AI.CannotHear'
    told = undefined
    sendMsgToMain({ op: 'SpeechVolume', data: { regular: false, volume: 0 } })
  }

  function onSound({ vol, pcm }: SoundChunk): void {
    cannotHear.value = isRefused || transcriber?.isUnreachable ? 'AI.CannotTranscribe' : undefined
    if (pcm) transcriber?.sendAudio(pcm)
    if (++chunks % 4 === 0) tellVolume(vol)
    eventBus.emit('AI_ASSISTANT', { command: 'SpeechVolume', val: { regular: true, volume: vol } })
  }

  const { microphoneReady, startMicrophone, closeMicrophone, changeMicrophone } = useMicrophone({
    onSound,
    onReady: startTask,
    onFailure: onMicrophoneFailure,
  })

  // ── The speech task and its transcription ─────────────────────────────────────────────────────────────

  /** The service has given no task, or one without a transcription. */
  let isRefused = false

  async function startTask(): Promise<void> {
    cancelTaskRetry()
    const created = await createTask()
    isRefused = !created?.metingJoinUrl
    if (isOver) return
    if (!created) {
      cancelTaskRetry = after(taskRetryPause, () => void startTask())
      return
    }
    // The lesson page needs no access to the transcription.
    const { metingJoinUrl: wssURL, ...data } = created
    sendMsgToMain({ op: 'SpeechTask', data })
    lastSaved = 0
    if (!wssURL) return
    const { tingwuTaskId, taskId, fileIndex } = data
    transcriber?.destroy()
    transcriber = new SpeechTranscriberClient({
      wssURL,
      taskId: tingwuTaskId || taskId,
      hooks: {
        onSTSentenceBegin: ({ index, time }) => beginSentence(index, time),
        onSTResultChanged({ index, result = '', words, time: lastTime }) {
          sentence.value = result
          current = { ...sentenceOf(index), result, words, lastTime }
          const val = { ...current, sentence: result, isLate: transcriber?.isLate(lastTime) }
          eventBus.emit('AI_ASSISTANT', { command: 'SpeechResultChanged', val })
        },
        onSTSentenceEnd(ended) {
          const { index, result = '', time } = ended
          const val = { id: sentenceOf(index).id, sentence: result, isLate: transcriber?.isLate(time) }
          eventBus.emit('AI_ASSISTANT', { command: 'SentenceEnded', val })
          void saveSentence(ended, fileIndex)
        },
      },
      onmessage: collect,
    })
  }

  const beginSentence = (index: number, beginTime?: number): SpokenSentence =>
    (current = { id: current.id + 1, index, beginTime })

  const sentenceOf = (index: number) => (current.index === index ? current : beginSentence(index))

  /** The last saved sentence's number in the task. Each of the task's transcriptions may count from 1 again. */
  let lastSaved = 0
  /** The class summary is made of them. */
  const unsaved: { fileIndex?: number; contentIndex: number; content: string }[] = []
  let isSaving = false

  async function saveSentence(ended: TranscribedSentence, fileIndex?: number): Promise<void> {
    const { index, result: content = '' } = ended
    const contentIndex = (lastSaved = Math.max(index, lastSaved + 1))
    sentence.value = content
    sentences.value = [...sentences.value, ended].slice(-maxSentences)
    sendMsgToMain({ op: 'SentenceEnd', data: {} })
    unsaved.push({ fileIndex, contentIndex, content })
    await saveSentences()
  }

  /** One after the other. One that fails goes to the end, so that it never holds up the others. */
  async function saveSentences(): Promise<void> {
    if (isSaving) return
    isSaving = true
    for (let text = unsaved.shift(); text; text = unsaved.shift()) {
      const reply = await callService('POST', API.save_speech_text, text, { timeout: 10_000 })
      if (reply.ok) continue
      console.error('saveSentence:', reply)
      if (!reply.isTemporary) continue
      unsaved.push(text)
      await sleep(3000)
    }
    isSaving = false
  }

  /** A new summary is wanted, so what follows belongs to a new task. */
  async function newTask(): Promise<void> {
    transcriber?.destroy()
    transcriber = undefined
    await stopTask()
    await startTask()
  }

  /** The companion ends. */
  async function endTask(): Promise<void> {
    closeMicrophone()
    closeTranscriber()
    await stopTask()
  }

  function closeTranscriber(): void {
    isOver = true
    transcriber?.destroy()
    transcriber = undefined
  }
  onScopeDispose(closeTranscriber)

  // ── Voice input ───────────────────────────────────────────────────────────────────────────────────────

  /** The texts by their sentence's id. */
  const inputTexts = new Map<number, string>()
  let inputRequest = 0

  function clearInput(isEnabled: boolean): void {
    enableSpeechInput.value = isEnabled
    speechInputText.value = ''
    inputTexts.clear()
  }

  function collect({ index, result }: TranscribedSentence): void {
    if (!result) return
    sentence.value = result
    if (enableSpeechInput.value) {
      inputTexts.set(sentenceOf(index).id, result)
      speechInputText.value = [...inputTexts.values()].join('')
    }
    hearMore(current)
  }

  /** Begins a fresh transcription, so that the input holds nothing that was said before. */
  async function restartTranscription(enablesInput: boolean): Promise<void> {
    if (!transcriber) return
    const request = ++inputRequest
    clearInput(false)
    await transcriber.newConnect()
    if (request === inputRequest) clearInput(enablesInput)
  }

  const { hearMore, ...wakeUp } = useWakeUp({
    inputText: speechInputText,
    restartTranscription,
    recognizedInstructionSet,
    isAwake,
  })

  /** For the input panel. A wake-up that still runs would send the question before it is complete. */
  function startSpeechInput(): Promise<void> {
    wakeUp.endWakeUp()
    return restartTranscription(true)
  }

  function endSpeechInput(): void {
    inputRequest++
    clearInput(false)
  }

  return {
    microphoneReady,
    cannotHear,
    sentence,
    sentences,
    enableSpeechInput,
    speechInputText,
    task,
    heartbeatTimer,
    initSpeech: startMicrophone,
    changeMicrophone: (deviceId = 'default') => changeMicrophone(deviceId),
    startSpeechInput,
    startSpeechInputByWakeUp: () => restartTranscription(true),
    endSpeechInput,
    endSpeechInputByWakeUp: () => restartTranscription(false),
    ...wakeUp,
    stopTask,
    newTask,
    endTask,
  }
}
