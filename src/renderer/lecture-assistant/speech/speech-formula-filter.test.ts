import { describe, expect, it } from 'vitest'
import { speechBlocks } from '@/renderer/features/companion/speech-blocks'
import { SpeechFormulaFilter } from './speech-formula-filter'
import { SpeechTextChunker } from './speech-text-chunker'

const { inline, display, code, image, link } = speechBlocks

it.for([
  ['x', 'x'],
  ['x^2', 'x的2次方'],
  ['x+y', '此式'],
  ['\\sqrt{2}', '根号2'],
  ['\\sqrt[3]x', 'x 的 3 次方根'],
  ['A^{-1}', 'A，负一'],
  ['\\alpha', 'alpha'],
  ['\\bar{n}', 'n拔'],
  ['\\frac a b', 'b分之a'],
  ['a\\leq b', 'a小于等于 b'],
  ['\\frac{1}{2}', '此式'],
  ['\\begin{bmatrix}1&2\\end{bmatrix}', '此矩阵'],
  ['\\begin{vmatrix}1&2\\end{vmatrix}', '此行列式'],
] as const)('reads $%s$ as "%s"', ([formula, spoken]) => {
  expect(new SpeechFormulaFilter(inline).filter(`$ ${formula} $`)).toBe(spoken)
})

describe('pieces', () => {
  it('holds an incomplete formula back, and a pause stands in for it', () => {
    const filter = new SpeechFormulaFilter(inline)
    expect(filter.exec('设 $x')).toBe('')
    expect(filter.exec('^2')).toMatch(/^[。！，？；：、]$/)
    expect(filter.exec('$，则')).toBe('设 x的2次方，则')
    expect(filter.exec('完')).toBe('完')
  })

  it.for([
    [display, '因此\n$$ x $$\n得证', '因此x得证'],
    [code, '如下```js\nlet a\n```所示', '如下所示'],
    [image, '看![图](https://a/b.png)吧', '看吧'],
    [link, '见[网站](https://a/b)', '见[网站]'],
  ] as const)('leaves out what nobody can read: %o', ([block, text, spoken]) => {
    expect(new SpeechFormulaFilter(block).exec(text)).toBe(spoken)
  })

  it('gathers pieces until they are long enough and end outside a formula', () => {
    const chunker = new SpeechTextChunker()
    expect(chunker.run('函数的极限', false)).toBeUndefined()
    expect(chunker.run('描述了函数值的变化趋势，设$', false)).toBeUndefined()
    expect(chunker.run('x$为', false)).toBe('函数的极限描述了函数值的变化趋势，设$x$为')
    expect(chunker.run('完', false)).toBeUndefined()
    expect(chunker.run('', true)).toBe('完')
  })
})
