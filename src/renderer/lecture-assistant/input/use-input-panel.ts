/*
 * Keeps the state of the input panel and ties the speech recognition to the usage report. Starting
 * and ending speech each call the recognition and then note the time, so a report has both ends of
 * the recording. Opening sets the input type, by voice or by text. Closing empties the panel and
 * reports the speech if any was used.
 */
import { InputCloseScene, MultiModalInputType, ReportEntrance } from '@/shared/ai-constants'
import type { useLectureAssistantReport } from '@/renderer/features/companion/use-lecture-assistant-report'
import type { CommandPrompt, InstructionPrompt } from '@/shared/records/ai'
import { ref, shallowRef } from 'vue'
import type { AttachedPicture } from './attached-picture'
import type { useSpeechRecognition } from '../speech/use-speech-recognition'

type Recognition = Pick<ReturnType<typeof useSpeechRecognition>, 'startSpeechInput' | 'endSpeechInput'>
type Report = ReturnType<typeof useLectureAssistantReport>

/** The input panel: whether it is open, how, and with what. */
export function useInputPanel(
  { startSpeechInput, endSpeechInput }: Recognition,
  {
    reportSpeechEntrance,
    setReportSpeechStartTime,
    setReportSpeechEndTime,
    reportLectureAssistantSpeech,
  }: Report,
) {
  const showMultiInput = ref(false)
  const chatInputType = ref<MultiModalInputType>(MultiModalInputType.SPEECH)
  const promptCommand = shallowRef<CommandPrompt | null>(null)
  const image = shallowRef<AttachedPicture | null>(null)

  function handleStartSpeechRecognition(): void {
    // Not awaited, so the start time is noted without waiting for the recognition to get going.
    void startSpeechInput()
    setReportSpeechStartTime()
  }

  function handleEndSpeechRecognition(): void {
    // Ends only the recording; the panel stays open until `handleCloseMultiInput` is called.
    endSpeechInput()
    setReportSpeechEndTime()
  }

  function handleStartSpeech(): void {
    showMultiInput.value = true
    chatInputType.value = MultiModalInputType.SPEECH
    handleStartSpeechRecognition()
  }

  // Leaves a running recognition, the picture and the command as they are.
  function handleSwitchToText(): void {
    showMultiInput.value = true
    chatInputType.value = MultiModalInputType.TEXT
  }

  function handleCloseMultiInput({
    scene,
    hasUseSpeechInput,
  }: {
    scene: InputCloseScene
    hasUseSpeechInput: boolean
  }): void {
    showMultiInput.value = false
    // Cleared on every close, sent or not, so the next question does not inherit them.
    image.value = promptCommand.value = null
    if (!hasUseSpeechInput) return
    const ent: ReportEntrance = reportSpeechEntrance.value
    // Any scene other than SEND is reported as speech that was not sent.
    reportLectureAssistantSpeech({ ent, isSend: scene === InputCloseScene.SEND })
  }

  /** A command that was chosen in the instruction window. */
  function useCommand(command: InstructionPrompt | undefined): void {
    // Without a command the panel is not opened, and an earlier command stays.
    if (!command) return
    handleSwitchToText()
    // Fills in what a `CommandPrompt` needs: the title serves as the short name, and a missing
    // prompt becomes an empty text.
    promptCommand.value = { ...command, short_name: command.title, prompt: command.prompt ?? '' }
  }

  return {
    showMultiInput,
    chatInputType,
    promptCommand,
    image,
    handleStartSpeech,
    handleSwitchToText,
    handleStartSpeechRecognition,
    handleEndSpeechRecognition,
    handleCloseMultiInput,
    useCommand,
  }
}
