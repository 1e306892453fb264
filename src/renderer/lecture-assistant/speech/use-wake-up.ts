import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { useTimers } from '@/renderer/common/use-timers'
import type { SpokenSentence } from '@/shared/records/ai'
import { SpeechCommandKey, speechIntents } from '@/shared/voice-commands'
import { ref, watch, type Ref } from 'vue'
import { sendMsgToMain } from '../messages'
import type { HeardSentence } from './use-voice-commands'

const wakeUpWindow = 30_000
/** After so much silence a spoken request is complete. */
const sentenceGap = 3500
/** A shorter text is no question. */
const minPromptLength = 6
/** The lesson page says meanwhile that the companion thinks, over the slides. */
const intentTimeout = 10_000

type WakeUpEnd = 'TIMEOUT' | 'END_COMMAND' | 'END_INTENT'

const tellCommand = (key: SpeechCommandKey, sentence?: string) =>
  sendMsgToMain({ op: 'ExecSpeechCommand', data: { key, ...(sentence !== undefined && { sentence }) } })

interface Options {
  /** What was said since the transcription began. */
  inputText: Ref<string>
  restartTranscription: (enablesInput: boolean) => Promise<void>
  recognizedInstructionSet: Ref<HeardSentence[]>
  isAwake: Ref<boolean>
}

/** The time after a wake word: collects a request, and finds out what is wanted once the teacher is silent. */
export function useWakeUp({ inputText, restartTranscription, recognizedInstructionSet, isAwake }: Options) {
  /** A spoken question has gone to the agent, so the lesson page shows the reply's subtitles. */
  const isSendSubtitles = ref(false)
  const { after } = useTimers()
  /** The newest request for an intent. Answers to older ones are dropped. */
  let newest = {}
  let cancelWakeUpTimer = () => {}
  let cancelSentenceTimer = () => {}

  function enableWakeUp(): void {
    forgetRequest()
    // Each time, or a repeated wake word would be taken for the question.
    void restartTranscription(true)
    isAwake.value = true
    cancelWakeUpTimer()
    cancelWakeUpTimer = after(wakeUpWindow, () => closeWakeUp('TIMEOUT'))
  }

  /** The teacher has not waited for the answer, and is asking again. */
  function forgetRequest(): void {
    newest = {}
    tellCommand(SpeechCommandKey.END_THINKING)
  }

  /** The teacher goes on in the chat, which has a microphone button of its own. */
  function endWakeUp(): void {
    if (isAwake.value) closeWakeUp('END_COMMAND')
  }

  function closeWakeUp(reason: WakeUpEnd): void {
    cancelWakeUpTimer()
    cancelSentenceTimer()
    const text = inputText.value
    if (reason === 'TIMEOUT') void recognizeIntent(text, false)
    isAwake.value = false
    recognizedInstructionSet.value = []
    tellCommand(SpeechCommandKey.END_WAKE_UP, text)
    void restartTranscription(false)
  }

  // The unfolded page ignores commands, and then nobody closes a wake-up.
  watch(
    () => recognizedInstructionSet.value.length,
    count => {
      if (count && !isAwake.value) recognizedInstructionSet.value = []
    },
  )

  /** The teacher is speaking, so the request is not complete yet. */
  function hearMore(current: SpokenSentence): void {
    cancelSentenceTimer()
    if (!isAwake.value) return
    cancelSentenceTimer = after(sentenceGap, () => void recognizeIntent(inputText.value))
    const data = { ...current, sentence: inputText.value }
    sendMsgToMain({ op: 'SpeechRecognitionCommandSentence', data })
  }

  async function recognizeIntent(text: string, closesWakeUp = true): Promise<void> {
    if (!isAwake.value || !text || recognizedInstructionSet.value.length) return
    tellCommand(SpeechCommandKey.THINKING)
    const request = (newest = {})
    isSendSubtitles.value = false
    const answer = callService('POST', API.get_intent_recognize, { text }, { timeout: intentTimeout })
    if (closesWakeUp) closeWakeUp('END_INTENT')

    const reply = await answer
    if (!reply.ok) console.error('recognizeIntent:', reply)
    if (request !== newest) return
    actOn(reply.data?.intent, text)
    tellCommand(SpeechCommandKey.END_THINKING)
  }

  /** Whatever is no command is a question, also if the service could not tell: the agent then answers or says why not. */
  function actOn(title: string | undefined, text: string): void {
    const intent = speechIntents.find(known => known.title === title)
    if (intent?.Command) {
      const val = { ...intent, key: intent.Command }
      eventBus.emit('AI_ASSISTANT', { command: 'ExecSpeechCommand', val })
    } else if (text.length >= minPromptLength) {
      const val = { prompt: text, from: 'IntentRecognition' as const }
      eventBus.emit('AI_ASSISTANT', { command: 'SubmitPrompt', val })
      isSendSubtitles.value = true
    }
  }

  return { isSendSubtitles, hearMore, enableWakeUp, endWakeUp, closeWakeUp, forgetRequest }
}
