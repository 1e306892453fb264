// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { highlightSpoken } from './highlight-spoken'

/**
 * The expected markup, spelled out here rather than imported, so a change of the tag or class in
 * highlightSpoken fails these cases.
 */
const mark = (word: string) => `<span class="highlight">${word}</span>`

// In the cases named "not", the expected text equals the input: highlightSpoken hands back what it
// got when it may not mark.
it.for([
  {
    name: 'the words of the moment',
    text: '函数的极限',
    words: ['函数', '极限'],
    at: [1000, 2000],
    expected: `${mark('函数')}的极限`,
  },
  {
    name: 'and moves on',
    text: `${mark('函数')}的极限`,
    words: ['极限'],
    at: [1000],
    expected: `函数的${mark('极限')}`,
  },
  { name: 'not the very first moment', text: '函数', words: ['函数'], at: [0], expected: '函数' },
  { name: 'not within a link', text: '见[函数](a)', words: ['函数'], at: [1000], expected: '见[函数](a)' },
  { name: 'not within a formula', text: '设$ab$为', words: ['ab'], at: [1000], expected: '设$ab$为' },
  {
    name: 'between two prices',
    text: '从$5降到$3',
    words: ['降到'],
    at: [1000],
    expected: `从$5${mark('降到')}$3`,
  },
  {
    name: 'not where a price would become a formula',
    text: '$10或$20',
    words: ['20'],
    at: [1000],
    expected: '$10或$20',
  },
  { name: 'not in code', text: '用 `print` 输出', words: ['print'], at: [1000], expected: '用 `print` 输出' },
  {
    name: 'not in other notations and fences',
    text: '\\[ab\\]\n\\begin{ab}\n~~~ab\nab\n~~~',
    words: ['ab'],
    at: [1000],
    expected: '\\[ab\\]\n\\begin{ab}\n~~~ab\nab\n~~~',
  },
  {
    name: 'not where it would end bold text',
    text: '用Py**Pandas**',
    words: ['Pandas'],
    at: [1000],
    expected: '用Py**Pandas**',
  },
  {
    name: 'not the number of an item',
    text: '1. 甲\n2. 乙',
    words: ['2'],
    at: [1000],
    expected: '1. 甲\n2. 乙',
  },
  {
    name: 'not the lines of a table',
    text: '| 甲 | 乙 |',
    words: ['甲 |'],
    at: [1000],
    expected: '| 甲 | 乙 |',
  },
  {
    name: 'after a formula',
    text: '设$ab$为函数',
    words: ['函数'],
    at: [1000],
    expected: `设$ab$为${mark('函数')}`,
  },
  {
    name: 'not far away',
    text: '，'.repeat(100) + '函数',
    words: ['函数'],
    at: [1000],
    expected: '，'.repeat(100) + '函数',
  },
])('marks $name', ({ text, words, at, expected }) => {
  // Index 0 starts the search at the first character, and a match must begin less than 100
  // characters on. In "not far away" the word begins at exactly 100, just outside.
  const subtitles = words.map((word, n) => ({ text: word, index: 0, begin: at[n]! }))
  // At 1100, words that begin after 600 and before 1300 count as spoken. So 1000 is in, while 0
  // and 2000 are out. Each case gets its own empty `found`.
  expect(highlightSpoken(text, { subtitles, time: 1100, found: [] })).toBe(expected)
})

it('finds a repeated word again behind a formula that is longer than its spoken form', () => {
  // The formula fills 3 to 44, so 第一 is at 46, the 极限 after it at 49, 第二 at 52 and the last 极限 at
  // 55.
  const text = `极限是$${'x'.repeat(40)}$，第一个极限，第二个极限`
  // Shared by all four calls, which must keep their order: each adds the position that later ones
  // start from.
  const found: number[] = []
  const say = (word: string, index: number) =>
    highlightSpoken(text, { subtitles: [{ text: word, index, begin: 1000 }], time: 1000, found })
  say('第一', 8)
  say('极限', 11)
  // Index 33 alone would find the 极限 at 49. The last found position, 52, moves the start to 51, so
  // the one at 55 is marked.
  const expected = text.lastIndexOf('极限')
  expect(say('第二', 31).indexOf('<span')).toBe(text.indexOf('第二'))
  expect(say('极限', 33).indexOf('<span')).toBe(expected)
})
