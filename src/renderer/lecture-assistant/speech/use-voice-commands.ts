import type { SpokenSentence } from '@/shared/records/ai'
import { ImmediateCommandKeys, voiceCommands, type VoiceCommand } from '@/shared/voice-commands'
import { ref } from 'vue'
import { eventBus } from '@/renderer/common/event-bus'
import { toPinyin } from './to-pinyin'

/** The sentence so far, and the command that was found in it. */
export type HeardSentence = SpokenSentence & {
  sentence?: string
  /** It was said too long ago to be obeyed. */
  isLate?: boolean
  command?: Pick<VoiceCommand, 'key' | 'pinyin'>
}

/** In pinyin: 请, 麻烦, 帮我, 好, 好的, 嗯, 那, 一下, 吧, 了, 啊, 谢谢. */
const courtesies = /(?<!\S)(?:qing|ma fan|bang wo|hao(?: de)?|en|na|yi xia|ba|le|a|xie xie)(?!\S)/g

const isWakeWord = (key: VoiceCommand['key']) => key === 'WakeUp' || key === 'WakeUp2'

const occurrences = (text: string, part: string) => text.split(part).length - 1

/** Finds voice commands in what the teacher says, by their sound. */
export function useVoiceCommands() {
  const commandLibrary = ref<VoiceCommand[]>(voiceCommands.map(command => ({ ...command })))
  /** The sentences whose command ended a wake-up that the speech recognition has not closed yet. */
  const recognizedInstructionSet = ref<HeardSentence[]>([])
  /** The speech recognition opens the time after a wake word, and closes it. */
  const isAwake = ref(false)

  // How often each phrase was heard in the current sentence, which comes again and again while it grows.
  let currentSentence = 0
  let heard = new Map<string, number>()
  /** The last sentence that was obeyed before its end, which may come after the wake-up's. */
  let obeyedSentence = 0

  /** The commands that the sentence contains once more than before. */
  function newCommands({ id }: HeardSentence, spoken: string): VoiceCommand[] {
    if (id !== currentSentence) heard = new Map()
    currentSentence = id
    return commandLibrary.value.filter(({ pinyin }) => {
      const count = occurrences(spoken, pinyin)
      if (count <= (heard.get(pinyin) ?? 0)) return false
      heard.set(pinyin, count)
      return true
    })
  }

  /** Call it with every result of the recognition. Announces at most one command of each kind. */
  function checkExistsCommand(record: HeardSentence): void {
    if (!record.sentence) return
    const spoken = toPinyin(record.sentence)
    // Also if it is late, or its commands would be new in the sentence's next result.
    const found = newCommands(record, spoken)
    if (record.isLate) return
    let candidate: VoiceCommand | undefined
    let lastPosition = -1
    let canObey = isAwake.value
    for (const command of found) {
      const { key, pinyin } = command
      if (recognizedInstructionSet.value.length) break
      if (isWakeWord(key)) canObey = true
      if (!canObey) continue
      obeyedSentence = record.id
      if (ImmediateCommandKeys.includes(key)) {
        const position = spoken.indexOf(pinyin)
        if (position > lastPosition) candidate = command
        lastPosition = position
      } else {
        const { sentence } = record
        recognizedInstructionSet.value.push({ ...record, command: { key, pinyin } })
        eventBus.emit('AI_ASSISTANT', {
          command: 'ExecSpeechCommand',
          val: { ...command, sentence, canEndWakeUp: true },
        })
        break
      }
    }
    if (candidate) eventBus.emit('AI_ASSISTANT', { command: 'ExecSpeechCommand', val: { ...candidate } })
  }

  /**
   * Call it with every finished sentence. Without a wake word, one that is nothing but a command is obeyed, as often as
   * it says so.
   */
  function checkWholeSentence({ id, sentence = '', isLate }: HeardSentence): void {
    if (isAwake.value || isLate || id === obeyedSentence || recognizedInstructionSet.value.length) return
    const spoken = toPinyin(sentence).replace(courtesies, '').trim()
    const command = commandLibrary.value.find(
      ({ key, pinyin }) =>
        ImmediateCommandKeys.includes(key) && !isWakeWord(key) && !spoken.replaceAll(pinyin, '').trim(),
    )
    for (let count = command && spoken ? occurrences(spoken, command.pinyin) : 0; count > 0; count--)
      eventBus.emit('AI_ASSISTANT', { command: 'ExecSpeechCommand', val: { ...command! } })
  }

  /** Changes the command with that key, or adds it. Without `pinyin`, it follows from `value`. */
  function updateCommand(key: VoiceCommand['key'], command?: Partial<VoiceCommand>): void {
    const sound = command?.value && (command.pinyin || toPinyin(command.value))
    if (!sound) return
    const known = commandLibrary.value.find(other => other.key === key)
    if (known) Object.assign(known, command, { pinyin: sound })
    else commandLibrary.value.push({ id: 0, scene: 'assistant', value: '', ...command, key, pinyin: sound })
  }

  return {
    commandLibrary,
    recognizedInstructionSet,
    isAwake,
    checkExistsCommand,
    checkWholeSentence,
    updateCommand,
  }
}
