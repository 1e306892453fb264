// @vitest-environment jsdom
import { describe, expect, it } from 'vitest'
import { renderForSlide, renderGrowingMarkdown, type MarkdownBlock } from './markdown'

/**
 * Without previous blocks everything is rendered afresh, which makes this the measure for the
 * tests of growing texts below.
 */
const renderMarkdown = (text: string) =>
  renderGrowingMarkdown(text, [])
    .map(({ html }) => html)
    .join('')

/** What a text contains, each formula between braces. */
async function formulasIn(text: string): Promise<string> {
  // Instead of drawing, this returns each formula in braces as its picture's address, so "$x$"
  // becomes an img with the src "{x}". Display formulas arrive with the environment that they
  // need.
  const html = await renderForSlide(text, all => Promise.resolve(all.map(tex => `{${tex}}`)))
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  // The attribute has the address as it was written, while the property src would resolve and
  // encode it.
  for (const image of body.querySelectorAll('img')) image.replaceWith(image.getAttribute('src')!)
  return body.textContent!.trim()
}

// Each pair is a text and what it shows, with braces around what counts as a formula. Dollars of
// prices, variables such as $PATH and code have to stay, even next to a formula: "$5/$n$" is "$5/"
// and the formula n.
it.for([
  ['$x$、\\( y \\)、$ z $ 和 \\[w\\]', '{x}、{y}、{z} 和 {w}'],
  ['得 $$x^2$$，其中 $x>0$。', '得 {x^2}，其中 {x>0}。'],
  ['因此\n$$\na\n=\n\n- c\n$$，即\n1. $b$', '因此\n{a\n=\n\n- c}，即\n\n{b}'],
  ['> \\[\n> a\n> - b\n> \\]。', '{a\n- b}。'],
  ['\\begin{cases}a\\\\\nb\\end{cases}。', '{\\begin{cases}a\\\\\nb\\end{cases}}。'],
  ['$$a&=b\\\\&=c$$', '{\\begin{aligned}a&=b\\\\&=c\\end{aligned}}'],
  ['\\begin{document}', '\\begin{document}'],
  ['售价 $5，现价 $3.50。公式 $E=mc^2$ 成立', '售价 $5，现价 $3.50。公式 {E=mc^2} 成立'],
  ['售价$5，公式$a$和\\(b\\)', '售价$5，公式{a}和{b}'],
  ['解得$2x=4，x=2$', '解得{2x=4，x=2}'],
  ['from $5 to $6, \\$7 and $x$', 'from $5 to $6, $7 and {x}'],
  ['costs $50, so **$x=1$**, or $5 ($x$ each)', 'costs $50, so {x=1}, or $5 ({x} each)'],
  ['$3 cm$ has $x$, $5/$n$ or $5-$n$', '{3 cm} has {x}, $5/{n} or $5-{n}'],
  ['a ($) = b ($), $ in `$x`, `$y` and $n$th', 'a ($) = b ($), $ in $x, $y and {n}th'],
  [
    '$5元$、$x 轴$、$3 : 4$、$sin x$，得 $[ 0, 1 ]$ 或 $x=2。$',
    '{5元}、{x 轴}、{3 : 4}、{sin x}，得 {[ 0, 1 ]} 或 {x=2。}',
  ],
  [
    '$\\text{5 sq. m}$, $ \\pi$, $5/$\\pi$, 5 in US$ or $y$',
    '{\\text{5 sq. m}}, {\\pi}, $5/{\\pi}, 5 in US$ or {y}',
  ],
  ['|a ($)|b ($)|\n|-|-|\n|$P(A|B)$|$x$|', 'a ($)\nb ($)\n\n\n\n\n{P(A|B)}\n{x}'],
  ['比为 $3：4$，$x$ 取 $0，1$。售价 $5，$x$ 为数量', '比为 {3：4}，{x} 取 {0，1}。售价 $5，{x} 为数量'],
  ['$PATH and $x$, $5 or $-y$, a $$ b', '$PATH and {x}, $5 or {-y}, a $$ b'],
  [
    '$AC, BD$、$点A$、$第n项$、$底面积$ 和 $AE:EC$，$ (1, 2) $、$ f(x, y) $ 和 $ 5 cm $',
    '{AC, BD}、{点A}、{第n项}、{底面积} 和 {AE:EC}，{(1, 2)}、{f(x, y)} 和 {5 cm}',
  ],
  [
    'Price ($) and cost ($), $20 and she has 30$ left, in $ or in $, 每个$5，共$n$元，$5 以内。$n$',
    'Price ($) and cost ($), $20 and she has 30$ left, in $ or in $, 每个$5，共{n}元，$5 以内。{n}',
  ],
  ['`$a$ \\(b\\)`\n~~~\n$c$\n~~~\n\n    \\[d\\]', '$a$ \\(b\\)\n$c$\n\n\\[d\\]'],
  ['|a|\n|-|\n|$|x|$ `b`|\n|\\(|y|\\)|', 'a\n\n\n\n\n{|x|} b\n\n\n{|y|}'],
])('finds the formulas of %j', async ([text, expected]) => {
  expect(await formulasIn(text!)).toBe(expected)
})

// The exact count shows that no dollars are paired across paragraphs. As the test runner limits
// the time of a test, a search that slows down greatly with the length fails too.
it('finds a thousand formulas at once', async () => {
  const found = await formulasIn('因此\n$$\nx\n$$\n得证。\n\n'.repeat(1000))
  expect(found.match(/\{x\}/g)).toHaveLength(1000)
})

const textOf = (html: string) => new DOMParser().parseFromString(html, 'text/html').body.textContent

describe('a message', () => {
  it('typesets formulas, also in a paragraph and without their environment', () => {
    // Without its pmatrix this still has "&" outside of any environment, so it is put into
    // "aligned" as a whole.
    const matrix = '$$A&=\\begin{pmatrix}1&2\\end{pmatrix}\\\\&=B$$'
    const named = '\\begin{equation}\\label{eq:a}a=b\\end{equation}'
    for (const text of [
      named,
      '$x$',
      'a $$ x + y $$ b',
      '$$\nx\n$$',
      '$$a&=b\\\\c&=d$$',
      matrix,
      '$$\\ce{H2O}$$',
    ]) {
      const html = renderMarkdown(text)
      expect(html, text).toContain('katex')
      // KaTeX is told not to throw, so an error shows only by its color in the markup.
      expect(html, text).not.toContain('#cc0000')
    }
    expect(renderMarkdown('$\\frac{$')).toContain('color:#cc0000')
    // The percent signs are escaped, or the rest of the line would be a comment and "c" missing.
    // Braces around "a\over b" keep the comma after it out of the denominator. KaTeX writes the
    // denominator first, hence "ba", and \W stands for its zero-width space.
    expect(textOf(renderMarkdown('增长 $50%$，$a=b % c$。$$a\\over b$$，'))).toMatch(
      /^增长 50%，a=b%c。ba\W，$/m,
    )
  })

  it('keeps the numbers of a list that leaves some out', () => {
    const html = renderMarkdown('3. a\n7. b\n   1. c\n   1. d\n8. e\n12. f')
    // After 3 comes 4, so 7 needs a value; 8 follows by itself, and 12 needs one again where 9 was
    // due. The inner list counts on its own: its repeated 1 gets no value and doesn't disturb the
    // outer count.
    expect(html.match(/(?:start|value)="\d+"/g)).toEqual(['start="3"', 'value="7"', 'value="12"'])
  })

  it('lets a line break within a reaction', () => {
    const html = renderMarkdown('\\ce{CaCO3 + 2HCl -> CaCl2 + H2O}')
    // A line can break between these spans, of which there is one for each part up to a plus or
    // the arrow. As a single group the reaction would have just one.
    expect(html.match(/class="katex-base"/g)).toHaveLength(4)
  })

  it('puts code into a card, highlighted if the language is known', () => {
    const known = renderMarkdown('```js\nconst a = "<b>"\n```')
    expect(known).toContain('hljs-keyword')
    const unknown = renderMarkdown('```Klingon x\n<b>a</b>\n```')
    // Only the first word after the fence names the language. The labels of the two buttons come
    // before the code, whose tags are shown as text.
    expect(textOf(unknown)).toBe('Klingon复制下载<b>a</b>\n')
    expect(unknown).toContain('data-code-action="copy"')
  })

  it.for([
    ['If a<b and c>d, then x<s or y>t; a<b>c', 'If a<b and c>d, then x<s or y>t; a<b>c'],
    ['Dear <Name>, a List<String>, #include <iostream>', 'Dear <Name>, a List<String>, #include <iostream>'],
    ['<Name>\n\n<b and c>\n\n<p>end', '<Name>\n<b and c>\n<p>end'],
    [
      '2*3*4=24, 6*7 和 8*9, (a+b)*c*(d), x**2+y**2, n*(n-1)*...*2*1, **kwargs,**opts and 2**10',
      '2*3*4=24, 6*7 和 8*9, (a+b)*c*(d), x**2+y**2, n*(n-1)*...*2*1, **kwargs,**opts and 2**10',
    ],
    [
      '总价=单价*数量*（1-折扣），*.jpg、*.png 和 build/*，"张*"、"*华"，*p<0.05，**p<0.01，***p<0.001',
      '总价=单价*数量*（1-折扣），*.jpg、*.png 和 build/*，"张*"、"*华"，*p<0.05，**p<0.01，***p<0.001',
    ],
    [
      '"*华"、"*文*"，r=0.85**，t=2.1***，src/**/*.ts、test/**/*.ts，138****56，张**、李**',
      '"*华"、"*文*"，r=0.85**，t=2.1***，src/**/*.ts、test/**/*.ts，138****56，张**、李**',
    ],
    ['*注：总价=单价*（1-折扣）*数量', '*注：总价=单价*（1-折扣）*数量'],
    [
      'I __1__ to __(2)__, ____(go)____ "___," _pple, b_n_n_, __init__, [Cu(NH3)4](OH)2, =SUM($D$2:$D$5)*$F$1',
      'I __1__ to __(2)__, ____(go)____ "___," _pple, b_n_n_, __init__, [Cu(NH3)4](OH)2, =SUM($D$2:$D$5)*$F$1',
    ],
    // These are in doubt.
    ['是*重点*吗, parl*ons*, pH**7**', '是*重点*吗, parl*ons*, pH**7**'],
    [
      '*I **have** it*, "*Who is it?*", ***M**ilitary*, *deoxy*ribose, *un-*（不）, *悲哀*之泪，*F*=*ma*，*注：3*4*',
      'I have it, "Who is it?", Military, deoxyribose, un-（不）, 悲哀之泪，F=ma，注：3*4',
    ],
    [
      '(1)**答案：**B (2)**解析：**略，book**（书）**、pen**（笔）**，**公式：***v*，**"引用"**说，**Step 1**(5 min)',
      '(1)答案：B (2)解析：略，book（书）、pen（笔），公式：v，"引用"说，Step 1(5 min)',
    ],
    [
      '**面积 = 2*3*4**，*Homo sapiens*(智人)、*E. coli*(大肠杆菌)的*lac*操纵子——*he*/*she*，**用 `**` 表示**乘方',
      '面积 = 2*3*4，Homo sapiens(智人)、E. coli(大肠杆菌)的lac操纵子——he/she，用 ** 表示乘方',
    ],
    [
      '**N**orth, **CO**2, c**a**t, 用Py**Pandas**，共**3**kg，**选:**B，**首先，**我们 ***a*** **b *c* d**',
      'North, CO2, cat, 用PyPandas，共3kg，选:B，首先，我们 a b c d',
    ],
    ['<u>c</u> <font color="red">d</font> <think>e</think> <a href="a" download>a</a>', 'c d e a'],
    ['像<u>  </u>的裙', '像\u00A0\u00A0的裙'],
    ['见[^1]。\n\n[^1]: 注\n\n[æ]: cat', '见[^1]。\n[^1]: 注\n[æ]: cat'],
    ['|a|b|c|\n|-|-|-|\n|`||`|或|`a | b`|', 'a\nb\nc\n||\n或\na | b'],
    ['<div align="center">\n\n<b>a</b>\n\n</div>\n<!-- b -->', 'a'],
    [
      '- <style> 写样式\n- <a href="b">：链接\n- [H+](mol/L)',
      '<style> 写样式\n<a href="b">：链接\n[H+](mol/L)',
    ],
  ])('tells from markup what is none: %j', ([text, shown]) => {
    const html = renderMarkdown(text!)
    expect(textOf(html)!.trim().replace(/\n+/g, '\n')).toBe(shown)
    // Text content alone wouldn't reveal an element around some words, so where a text shows
    // unchanged, no tags but those of paragraphs may occur.
    if (shown === text!.replace(/\n+/g, '\n')) expect(html).not.toMatch(/<(?!\/?p>)/)
  })

  it('runs nothing that a text brings along', () => {
    const text = [
      '<img src=x onerror="steal()"><script>steal()</script>',
      '[a](javascript:steal()) <a href="javascript:steal()">b</a>',
      '<iframe srcdoc="<script>steal()</script>"></iframe><svg onload="steal()"></svg>',
      '$\\href{javascript:steal()}{x}$ `<script>`',
    ].join('\n\n')
    const { body } = new DOMParser().parseFromString(renderMarkdown(text), 'text/html')
    // The elements are searched, not the string, because the code at the end rightly shows
    // "<script>" as text.
    expect(body.querySelector('script, iframe, a[href]')).toBeNull()
    for (const element of body.querySelectorAll('*')) {
      expect(element.getAttributeNames().filter(name => name.startsWith('on'))).toEqual([])
    }
  })
})

it('for a slide, most HTML stays text, and so does a formula that cannot be drawn', async () => {
  // No address for "bad" means no src, and the rule for formulas then writes the source with its
  // dollars.
  const draw = (all: string[]) => Promise.resolve(all.map(tex => (tex === 'bad' ? undefined : tex)))
  expect(await renderForSlide('**重点：**H<sub>2</sub>O<br>$x$ <u>空</u> <b>a</b> $bad$ $y$', draw)).toBe(
    '<p><strong>重点：</strong>H<sub>2</sub>O<br><img src="x"> <u>空</u> &lt;b&gt;a&lt;/b&gt; $bad$ <img src="y"></p>\n',
  )
})

it.for([
  ['力 $\\frac{a}{', '力 a'],
  ['即 \\(x^', '即 x'],
  ['水 \\ce{H', '水 H'],
  ['先 \\begin{ca', '先'],
  ['售价 $5，每', '售价 $5，每'],
  ['H<su', 'H'],
  ['$PATH 与 \\(x\\) 和', '$PATH 与 x 和'],
])('shows %j as %j while it is written', ([text, expected]) => {
  // With the flag, open formulas are closed for now: "\frac{a}{" gets an empty denominator and
  // shows "a". A command or tag that is cut off, as "\begin{ca" or "<su", is held back.
  const [block] = renderGrowingMarkdown(text!, [], true)
  expect(
    textOf(block!.html)!
      .replace(/\u200B/g, '')
      .trim(),
  ).toBe(expected)
})

it.for([
  '# 第 $$ 章\n\n$x$',
  '1. a\n\n1. b',
  '- 每 $\\alpha 个\n\n\\(a\n\n$y$',
  '|$\\beta|b|\n|-|-|\n|$x$|\\ce|\n\nend',
  '<u>a <Name>, <b>c\n<b\n\n<p>d\n\n<T>\n- 2*3*4',
])('shows %j in the end as if it had come at once', text => {
  let blocks: MarkdownBlock[] = []
  // Each step passes on the blocks of the one before, of which all but the last two are kept. A
  // block that was kept too early, with something still held back or closed for now, would stay
  // wrong up to the end.
  for (let length = 1; length <= text.length; length++)
    blocks = renderGrowingMarkdown(text.slice(0, length), blocks, true)
  // This call lacks the flag, so what may have been held back at the end is now shown as it
  // stands.
  const shown = renderGrowingMarkdown(text, blocks).map(({ html }) => html)
  expect(shown.join('')).toBe(renderMarkdown(text))
})

it('a growing text shows the same as a finished one', () => {
  const text = [
    '# 牛顿第二定律\r\n\n> F\r> m\r\r力等于 $ma$：\n$$F=ma$$\n',
    '- 一\n- 二\n\n  仍属于二\n\n1. three\n2. *four*\n\n| a | b |\n| - | - |\n| 1 | 2 |\n\n',
    '```py\nprint(1)\n\nprint(2)\n```\nTitle\n===\n> quote\nlazy\n\n    code\n\n<b>x</b> end',
  ].join('\n')
  let blocks: MarkdownBlock[] = []
  for (let length = 0; length <= text.length; length += 3) {
    const previous = blocks
    blocks = renderGrowingMarkdown(text.slice(0, length), previous)
    expect(blocks.map(({ html }) => html).join('')).toBe(renderMarkdown(text.slice(0, length)))
    // The lengths of the sources tell where the next call goes on, so together they must give the
    // exact text, including "\r\n" and a lone "\r", which the parser turns into "\n".
    expect(blocks.map(({ source }) => source).join('')).toBe(text.slice(0, length))
  }
  // The first source doesn't match already, so no old block is kept.
  expect(renderGrowingMarkdown('something else', blocks)).toHaveLength(1)
})
