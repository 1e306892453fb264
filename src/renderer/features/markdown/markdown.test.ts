// @vitest-environment jsdom
import { describe, expect, it } from 'vitest'
import { renderGrowingMarkdown, renderMarkdown, type MarkdownBlock } from './markdown'
import { normalizeLatexDelimiters } from './normalize-latex-delimiters'

describe('normalizeLatexDelimiters', () => {
  it.for([
    ['\\[a+b\\]', '$$a+b$$'],
    ['so \\( x \\) and $ y $', 'so $x$ and $y$'],
    ['\\begin{align}x&=1\\end{align}', '$$x&=1$$'],
    ['\\begin{equation}x\\end{align}', '\\begin{equation}x\\end{align}'],
    ['\\begin{equation*}x\\end{equation*}', '\\begin{equation*}x\\end{equation*}'],
    ['$$\nx^2\n$$', '$$\nx^2\n$$'],
    ['$5 or $ 6', '$5 or$ 6'],
    ['`${a} ${b}` ```\n$ cd $a\n```', '`${a} ${b}` ```\n$ cd $a\n```'],
    ['\\[\\begin{align}x&=1\\end{align}\\]', '$$\\begin{align}x&=1\\end{align}$$'],
    ['', ''],
  ])('%j', ([text, expected]) => expect(normalizeLatexDelimiters(text!)).toBe(expected))
})

const textOf = (html: string) => new DOMParser().parseFromString(html, 'text/html').body.textContent

describe('renderMarkdown', () => {
  it('typesets formulas, also in a paragraph and without their environment', () => {
    const matrix = '$$A&=\\begin{pmatrix}1&2\\end{pmatrix}\\\\&=B$$'
    for (const text of ['$x$', 'a $$ x + y $$ b', '$$\nx\n$$', '$$a&=b\\\\c&=d$$', matrix, '$$\\ce{H2O}$$']) {
      const html = renderMarkdown(text)
      expect(html, text).toContain('katex')
      expect(html, text).not.toContain('#cc0000')
    }
    expect(renderMarkdown('$\\frac{$')).toContain('color:#cc0000')
  })

  it('puts code into a card, highlighted if the language is known', () => {
    const known = renderMarkdown('```js\nconst a = "<b>"\n```')
    expect(known).toContain('hljs-keyword')
    const unknown = renderMarkdown('```Klingon x\n<b>a</b>\n```')
    expect(textOf(unknown)).toBe('Klingon复制下载<b>a</b>\n')
    expect(unknown).toContain('data-code-action="copy"')
  })

  it('runs nothing that a text brings along', () => {
    const text = [
      '<img src=x onerror="steal()"><script>steal()</script>',
      '[a](javascript:steal()) <a href="javascript:steal()">b</a>',
      '<iframe srcdoc="<script>steal()</script>"></iframe><svg onload="steal()"></svg>',
      '$\\href{javascript:steal()}{x}$ `<script>`',
    ].join('\n\n')
    const { body } = new DOMParser().parseFromString(renderMarkdown(text), 'text/html')
    expect(body.querySelector('script, iframe, a[href]')).toBeNull()
    for (const element of body.querySelectorAll('*')) {
      expect(element.getAttributeNames().filter(name => name.startsWith('on'))).toEqual([])
    }
  })

  it('leaves formulas and HTML as text for a presentation', () => {
    expect(renderMarkdown('**重点：**后面 $x$ <b>a</b>', 'plain')).toBe(
      '<p><strong>重点：</strong>后面 $x$ &lt;b&gt;a&lt;/b&gt;</p>\n',
    )
  })
})

it('a growing text shows the same as a finished one', () => {
  const text = [
    '# 牛顿第二定律\n\n力等于 $ma$：\n$$F=ma$$\n',
    '- 一\n- 二\n\n  仍属于二\n\n1. three\n2. *four*\n\n| a | b |\n| - | - |\n| 1 | 2 |\n\n',
    '```py\nprint(1)\n\nprint(2)\n```\nTitle\n===\n> quote\nlazy\n\n    code\n\n<b>x</b> end',
  ].join('\n')
  let blocks: MarkdownBlock[] = []
  for (let length = 0; length <= text.length; length += 3) {
    const previous = blocks
    blocks = renderGrowingMarkdown(text.slice(0, length), previous)
    const html = blocks.map(block => block.html.replace('currentcolor', '#cc0000')).join('')
    expect(html).toBe(renderMarkdown(text.slice(0, length)))
    expect(blocks.map(({ source }) => source).join('')).toBe(text.slice(0, length))
  }
  expect(renderGrowingMarkdown('something else', blocks)).toHaveLength(1)
})
