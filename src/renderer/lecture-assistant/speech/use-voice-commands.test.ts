// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { eventBus } from '@/renderer/common/event-bus'
import { useVoiceCommands } from './use-voice-commands'

const commands: string[] = []
eventBus.on('AI_ASSISTANT', ({ command, val }) => {
  if (command === 'ExecSpeechCommand') commands.push(val.key + (val.canEndWakeUp ? '!' : ''))
})

function listen() {
  commands.length = 0
  const matcher = useVoiceCommands()
  // As the speech recognition does.
  eventBus.on('AI_ASSISTANT', ({ command, val }) => {
    if (command === 'ExecSpeechCommand' && val.key.startsWith('WakeUp')) matcher.isAwake.value = true
  })
  let id = 0
  /** A sentence as it grows, up to its end; returns what it sets off. */
  function hear(...results: string[]): string[] {
    commands.length = 0
    id++
    for (const sentence of results) matcher.checkExistsCommand({ id, sentence })
    matcher.checkWholeSentence({ id, sentence: results.at(-1) })
    return [...commands]
  }
  return { ...matcher, hear }
}

it.for<[string, string[], string[]]>([
  ['acts on a whole sentence', ['下一页'], ['Next']],
  ['leaves politeness aside', ['好的', '好的，请', '好的，请下一页吧。'], ['Next']],
  ['acts as often as a phrase is said', ['下一页', '下一页，下一页'], ['Next', 'Next']],
  ['goes by the sound', ['夏一叶'], ['Next']],
  ['prefers the longer phrase', ['关闭随机点名'], ['CloseRandomRollCall']],
  ['leaves alone what only begins with a command', ['关闭', '关闭手机'], []],
  ['leaves alone what only ends with one', ['大家把手机关闭'], []],
  ['leaves alone what only contains one', ['好请这位同学开始回答'], []],
  ['needs a wake word for what opens something', ['打开弹幕'], []],
  ['wakes by its name', ['你好，vesko'], ['WakeUp']],
  [
    'after a wake word, acts once on a phrase that stays',
    ['你好Vesko', '你好Vesko，看下一页', '你好Vesko，看下一页，好'],
    ['WakeUp', 'Next'],
  ],
  [
    'after a wake word, acts on the later of two phrases',
    ['你好Vesko', '你好Vesko，下一页不对上一页'],
    ['WakeUp', 'Prev'],
  ],
  [
    'wakes and obeys in one sentence',
    ['Vesko Vesko', 'Vesko Vesko 开始随机点名'],
    ['WakeUp2', 'OpenRollCall3!'],
  ],
])('%s', ([, results, expected]) => {
  expect(listen().hear(...results)).toEqual(expected)
})

it('obeys one command that opens something for each wake-up, and none until the wake-up is closed', () => {
  const { hear, recognizedInstructionSet } = listen()
  hear('你好Vesko')
  expect(hear('打开点名')).toEqual(['OpenRollCall!'])
  expect(hear('你好Vesko', '你好Vesko下一页')).toEqual([])
  recognizedInstructionSet.value = []
  expect(hear('你好Vesko', '你好Vesko下一页')).toEqual(['WakeUp', 'Next'])
})

it('obeys a sentence once, also if the wake-up is closed before the sentence ends', () => {
  const { checkExistsCommand, checkWholeSentence, hear, isAwake } = listen()
  hear('你好Vesko')
  checkExistsCommand({ id: 9, sentence: '下一页' })
  isAwake.value = false
  checkWholeSentence({ id: 9, sentence: '下一页' })
  expect(commands).toEqual(['WakeUp', 'Next'])
  expect(hear('大家看下一页的图')).toEqual([])
  expect(hear('下一页')).toEqual(['Next'])
})

it('does not obey what comes too late, nor when the sentence goes on', () => {
  const { checkExistsCommand, checkWholeSentence, hear } = listen()
  checkWholeSentence({ id: 8, sentence: '下一页', isLate: true })
  expect(commands).toEqual([])
  hear('你好Vesko')
  commands.length = 0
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
