// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { eventBus } from '@/renderer/common/event-bus'
import { useVoiceCommands } from './use-voice-commands'

const commands: string[] = []
eventBus.on('AI_ASSISTANT', ({ command, val }) => {
  if (command === 'ExecSpeechCommand') commands.push(val.key + (val.canEndWakeUp ? '!' : ''))
})

function listen() {
  const matcher = effectScope().run(useVoiceCommands)!
  let id = 0
  /** A sentence as it grows; returns what it sets off. */
  function hear(...results: string[]): string[] {
    commands.length = 0
    id++
    for (const sentence of results) matcher.checkExistsCommand({ id, sentence })
    return [...commands]
  }
  return { ...matcher, hear }
}

it.for<[string, string[], string[]]>([
  ['acts once on a phrase that stays', ['下一页', '下一页吧', '下一页吧，好'], ['Next']],
  ['acts again on a phrase that is repeated', ['下一页', '下一页，下一页'], ['Next', 'Next']],
  ['acts on the later of two phrases', ['下一页不对上一页'], ['Prev']],
  ['goes by the sound', ['夏一叶'], ['Next']],
  ['prefers the longer phrase', ['关闭随机点名'], ['CloseRandomRollCall']],
  ['needs a wake word for what opens something', ['打开弹幕'], []],
  ['takes a part of such a phrase for itself', ['开始随机点名'], ['Start']],
  ['wakes by its name', ['你好，vesko'], ['WakeUp']],
  [
    'wakes and obeys in one sentence',
    ['Vesko Vesko', 'Vesko Vesko 开始随机点名'],
    ['WakeUp2', 'OpenRollCall3!'],
  ],
])('%s', ([, results, expected]) => {
  expect(listen().hear(...results)).toEqual(expected)
})

it('obeys one command for each wake-up, within 30 s, and none until the wake-up is closed', () => {
  vi.useFakeTimers()
  const { hear, recognizedInstructionSet } = listen()
  hear('你好Vesko')
  vi.advanceTimersByTime(29_000)
  expect(hear('打开点名')).toEqual(['OpenRollCall!'])
  expect(hear('你好Vesko', '你好Vesko下一页')).toEqual([])
  recognizedInstructionSet.value = []

  hear('你好Vesko')
  vi.advanceTimersByTime(30_000)
  expect(hear('打开点名')).toEqual([])
  vi.useRealTimers()
})

it('does not obey what comes too late, nor when the sentence goes on', () => {
  const { checkExistsCommand, hear } = listen()
  expect(hear()).toEqual([])
  checkExistsCommand({ id: 9, sentence: '下一页', isLate: true })
  checkExistsCommand({ id: 9, sentence: '下一页，好' })
  expect(commands).toEqual([])
  checkExistsCommand({ id: 9, sentence: '下一页，好，下一页' })
  expect(commands).toEqual(['Next'])
})

it('takes another wake word, and keeps the old one if there is none', () => {
  const { hear, updateCommand } = listen()
  updateCommand('WakeUp', { value: '' })
  expect(hear('你好Vesko')).toEqual(['WakeUp'])
  updateCommand('WakeUp', { value: '小雨小雨' })
  expect(hear('小雨小雨')).toEqual(['WakeUp'])
})
