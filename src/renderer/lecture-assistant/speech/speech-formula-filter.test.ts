// @vitest-environment jsdom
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
  ['\\dfrac45', '5分之4'],
  ['\\vec a', '向量a'],
  ['x\\ge\\sqrt2', 'x大于等于根号2'],
  ['25', '25'],
  ['ABC', 'ABC'],
  ['a\\leq b', 'a小于等于 b'],
  ['\\frac{1}{2}', '此式'],
  ['\\begin{bmatrix}1&2\\end{bmatrix}', '此矩阵'],
  ['\\begin{vmatrix}1&2\\end{vmatrix}', '此行列式'],
] as const)('reads $%s$ as "%s"', ([formula, spoken]) => {
  expect(new SpeechFormulaFilter().exec(`$ ${formula} $`).trim()).toBe(spoken)
})

it.for([
  ['因此\\[x\\]得证', '因此x得证'],
  ['$底面积$乘以$高$，$点A$', '底面积乘以高，点A'],
  ['即\\begin{equation}x\\end{equation}。', '即此式。'],
  ['如下\n```js\nlet a = `${b}`\n```\n所示', '如下所示'],
  ['如下\n~~~\n$c$\n~~~\n所示~', '如下所示~'],
  ['价格\n|笔|本($)|\n|-|-|\n|$x$|`a`|\n都对', '价格笔本($)xa都对'],
  ['宽 $3 cm$，卖 $5 for each of them', '宽 3 cm，卖 $5 for each of them'],
  ['从 $5-$6 rose to $7 and $8', '从 $5-$6 rose to $7 and $8'],
  ['步骤：\n1. 审题\n2. **列式**\n- [ ] 检查 1.5 米', '步骤1. 审题2. 列式[ ] 检查 1.5 米'],
  ['看![图](https://a/b.png)吧', '看吧'],
  ['Use the right tense: he ____ (go) to school', 'Use the right tense: he (go) to school'],
  ['见[网站](https://a/b)，区间[0,1)上', '见网站，区间[0,1)上'],
  ['这台电脑售价 $999。它适合$x$课堂。', '这台电脑售价 $999。它适合x课堂。'],
  ['变量 `$PATH` 保存了 $HOME 等路径', '变量 $PATH 保存了 $HOME 等路径'],
  ['C<sub>6</sub>H<sub>12</sub>O<br>若 a<b', 'C6H12O若 a<b'],
  ['用 SQL 查询每个班的平均分：\n\n```sql\nSELECT 1\n```\n\n其中', '用 SQL 查询每个班的平均分其中'],
  ['|函数|奇偶性|\n|-|-|\n|$|x|^2$|偶|\n|`a || b`|无|', '函数奇偶性x的2次方偶a || b无'],
  ['一个 \\$ 和 `没有结束', '一个 $ 和 `没有结束'],
  [
    '想看更多这样的例题，见[这个网站](https://a.example/b?c=1)，再做练习。',
    '想看更多这样的例题，见这个网站，再做练习。',
  ],
  ['|式|名|\n|-|-|\n|\\(|x|\\)|绝对值|\n|\\ce{H2O}|水|\n完', '式名x绝对值H2O水完'],
  ['共 $5，比 *.txt 多 3 * 4 个，a<b 且 &，*重点*和`c`', '共 $5，比 *.txt 多 3 * 4 个，a<b 且 &，重点和c'],
])('reads %j as %j, wherever it is cut', ([text, spoken]) => {
  // The chunker may return a random pause mark when it has nothing to say, so marks and spaces are
  // dropped on both sides before comparing.
  const pauses = /[。！，？；：、\s]/g
  // From single characters up to the whole text in one piece, so that a cut falls at each position
  // inside a formula, link or fence.
  for (let length = 1; length <= text!.length; length++) {
    const chunker = new SpeechTextChunker()
    let said = ''
    for (let at = 0; at < text!.length; at += length)
      said += chunker.run(text!.slice(at, at + length), false) ?? ''
    said += chunker.run('', true)
    expect(said.replace(pauses, '')).toBe(spoken!.replace(pauses, ''))
  }
})

it('gathers pieces until they are long enough and end outside a formula', () => {
  const chunker = new SpeechTextChunker()
  // 5 characters are fewer than the minimum of 20.
  expect(chunker.run('函数的极限', false)).toBeUndefined()
  // 5 + 15 characters reach exactly 20. The open `$x` is held back.
  expect(chunker.run('描述了函数值的变化趋势，设$x', false)).toBe('函数的极限描述了函数值的变化趋势，设')
  // The count began again at 0 after the last run, so these 5 characters wait although the formula
  // is now closed.
  expect(chunker.run('^2$为底', false)).toBeUndefined()
  expect(chunker.run('', true)).toBe('x的2次方为底\n')
  // 24 characters are enough, but code is not read aloud, so a lone pause mark comes back.
  expect(chunker.run('```\nlet a = 1\nlet b = 2\n', false)).toMatch(/^[。！，？；：、]$/)
})
