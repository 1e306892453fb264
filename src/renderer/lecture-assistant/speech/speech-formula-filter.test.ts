import { expect, it } from 'vitest'
import { SpeechFormulaFilter } from './speech-formula-filter'
import { SpeechTextChunker } from './speech-text-chunker'

it.for([
  ['x', 'x'],
  ['x^2', 'x的2次方'],
  ['x+y', '此式'],
  ['\\sqrt{2}', '根号2'],
  ['\\sqrt[3]x', 'x 的 3 次方根'],
  ['A^{-1}', 'A，负一'],
  ['\\alpha', 'alpha'],
  ['\\bar{n}', 'n拔'],
  ['90^\\circ', '90度'],
  ['\\mathrm{H}', '{H}'],
  ['\\frac a b', 'b分之a'],
  ['a\\leq b', 'a小于等于 b'],
  ['\\frac{1}{2}', '此式'],
  ['\\begin{bmatrix}1&2\\end{bmatrix}', '此矩阵'],
  ['\\begin{vmatrix}1&2\\end{vmatrix}', '此行列式'],
] as const)('reads $%s$ as "%s"', ([formula, spoken]) => {
  expect(new SpeechFormulaFilter().exec(`$ ${formula} $`)).toBe(spoken)
})

it('holds an incomplete formula back, and a pause stands in for it', () => {
  const filter = new SpeechFormulaFilter()
  expect(filter.exec('设 $x')).toBe('设 ')
  expect(filter.exec('^2')).toMatch(/^[。！，？；：、]$/)
  expect(filter.exec('$，则')).toBe('x的2次方，则')
  expect(filter.exec('完')).toBe('完')
})

it.for([
  ['因此\\[x\\]得证', '因此x得证'],
  ['即\\begin{equation}x\\end{equation}。', '即此式。'],
  ['如下```js\nlet a = `${b}`\n```所示', '如下所示'],
  ['如下~~~\n$c$\n~~~\n所示~', '如下\n所示~'],
  ['宽 $3 cm by 4 cm$，卖 $5 for each of them', '宽 此式，卖 $5 for each of them'],
  ['从 $5-$6 rose to $7 and $8', '从 $5-$6 rose to $7 and $8'],
  ['看![图](https://a/b.png)吧', '看吧'],
  ['见[网站](https://a/b)，区间[0,1)上', '见网站，区间[0,1)上'],
  ['这台电脑售价 $999。它适合$x$课堂。', '这台电脑售价 $999。它适合x课堂。'],
  ['变量 `$PATH` 保存了 $HOME 等路径', '变量 $PATH 保存了 HOME 等路径'],
  ['H<sub>2</sub>O<br>若 a<b', 'H2O若 a<b'],
  ['一个 \\$ 和 `没有结束', '一个 $ 和 没有结束'],
])('reads %j as %j, whole or in pieces', ([text, spoken]) => {
  expect(new SpeechFormulaFilter().exec(text!, true)).toBe(spoken)
  const filter = new SpeechFormulaFilter()
  const pauses = /[。！，？；：、]/g
  const pieces = [...text!].map(sign => filter.exec(sign)).join('') + filter.exec('', true)
  expect(pieces.replace(pauses, '')).toBe(spoken!.replace(pauses, ''))
})

it('gathers pieces until they are long enough and end outside a formula', () => {
  const chunker = new SpeechTextChunker()
  expect(chunker.run('函数的极限', false)).toBeUndefined()
  expect(chunker.run('描述了函数值的变化趋势，设$', false)).toBeUndefined()
  expect(chunker.run('x$为', false)).toBe('函数的极限描述了函数值的变化趋势，设$x$为')
  expect(chunker.run('完', false)).toBeUndefined()
  expect(chunker.run('', true)).toBe('完')
})
