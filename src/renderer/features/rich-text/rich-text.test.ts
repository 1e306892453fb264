// @vitest-environment jsdom
import type { RichTextCommand } from '@/renderer/common/bus-messages'
import { EditorState, TextSelection } from 'prosemirror-state'
import { EditorView } from 'prosemirror-view'
import { expect, it, onTestFinished, vi } from 'vitest'
import { execCommand } from './commands'
import { readHtml } from './schema'
import { getTextAttrs } from './text-attrs'

/**
 * Mounts an editor on the HTML as `readHtml` reads it. Position 1 lies just before the first
 * character of a leading paragraph, and one number alone gives a caret.
 */
function open(html: string, [from = 1, to = from]: number[] = []): EditorView {
  const doc = readHtml(html)
  const view = new EditorView(document.body, {
    state: EditorState.create({ doc, selection: TextSelection.create(doc, from, to) }),
  })
  // The view has added its element to the shared body, and destroying it takes that out again
  // before the next test.
  onTestFinished(() => view.destroy())
  return view
}

/**
 * Empty style attributes and the semicolon before a closing quote are dropped, so that the
 * expected HTML can leave them out.
 */
const written = (view: EditorView) => view.dom.innerHTML.replaceAll(' style=""', '').replaceAll(';"', '"')
const anchor = (address: string, text: string) =>
  `<a href="${address}" title="${address}" target="_blank">${text}</a>`
/**
 * The letters start at positions 1 to 5 and the link runs from 2 to 5, so 3 is a caret between b
 * and c, and 4 to 6 selects d and e.
 */
const linked = `<p>a${anchor('https://old.example/', 'bcd')}e</p>`

// Each pair holds the HTML read and the HTML the view writes for it. Size and weight on a
// paragraph come back as marks on its text, with bold outermost because of the mark order in the
// schema. Both ways of centring end up as one, and an unknown alignment is dropped while double
// spaces stay.
it.for([
  [
    '<p style="font-size:36px;font-weight:bold;text-align:left"><span>姓名</span></p>',
    '<p style="text-align: left"><strong><span style="font-size: 36px">姓名</span></strong></p>',
  ],
  ...['display: flex; align-items: center', 'align-content: unsafe center'].map(centred => [
    `<p style="height: 136px; ${centred}">a</p>`,
    '<p style="height: 136px; align-content: unsafe center">a</p>',
  ]),
  ['<p align="middle">a  b</p>', '<p>a  b</p>'],
  [
    `<p><span style="font-family:'SimSun';font-weight:300">a</span></p>`,
    '<p><span style="font-family: SimSun"><span style="font-weight: 300">a</span></span></p>',
  ],
  ['<p><br class="ProseMirror-trailingBreak"></p>', '<p><br class="ProseMirror-trailingBreak"></p>'],
  ['<p><a href="javascript:steal()">a</a><script>steal()</script></p>', '<p>a</p>'],
])('reads and writes %s', ([html, expected]) => {
  expect(written(open(html!))).toBe(expected)
})

it('keeps the line breaks of a text that is written on', async () => {
  // Changing the text node imitates typing. The view learns of it from a mutation observer, which
  // reports later, so the state has to be waited for.
  const view = open('<p>first\nsecond</p>')
  ;(view.dom.querySelector('p')!.firstChild as Text).appendData('.')
  await vi.waitFor(() => expect(view.state.doc.textContent).toBe('first\nsecond.'))
})

/**
 * `at` holds one or two document positions, and without it the caret is at 1. The commands of a
 * case run on the same editor, so a later one finds the selection that an earlier one widened: the
 * second bold sees a text that is already bold and removes the mark.
 */
const cases: { name: string; html: string; at?: number[]; send: RichTextCommand[]; expected: string }[] = [
  {
    name: 'bold without a selection takes the whole text',
    html: '<p>a</p><p>b</p>',
    send: [{ command: 'bold' }],
    expected: '<p><strong>a</strong></p><p><strong>b</strong></p>',
  },
  {
    name: 'a second bold removes it',
    html: '<p>ab</p>',
    send: [{ command: 'bold' }, { command: 'bold' }],
    expected: '<p>ab</p>',
  },
  {
    name: 'subscript without a selection waits for the next text',
    html: '<p>H</p>',
    at: [2],
    send: [{ command: 'subscript' }, { command: 'insert', value: '2' }],
    expected: '<p>H<sub>2</sub></p>',
  },
  {
    name: 'a list is applied in order',
    html: '<p><em>a</em></p>',
    send: [{ command: 'clear' }, { command: 'fontsize', value: '16px' }, { command: 'underline' }],
    expected: '<p><span style="text-decoration: underline"><span style="font-size: 16px">a</span></span></p>',
  },
  {
    name: 'a size replaces the old one in the selection only',
    html: '<p style="font-size:20px">ab</p>',
    at: [2, 3],
    send: [{ command: 'fontsize', value: '48px' }],
    expected: '<p><span style="font-size: 20px">a</span><span style="font-size: 48px">b</span></p>',
  },
  {
    name: 'alignment reaches the touched paragraphs',
    html: '<p>a</p><p>b</p><p>c</p>',
    at: [1, 5],
    send: [{ command: 'align', value: 'right' }],
    expected: '<p style="text-align: right">a</p><p style="text-align: right">b</p><p>c</p>',
  },
  {
    name: 'empty values and unknown commands do nothing',
    html: '<p>a</p>',
    send: ['color', 'align', 'link', 'insert', 'constructor'].map(command => ({ command })),
    expected: '<p>a</p>',
  },
  {
    name: 'an address inside a link replaces the whole link',
    html: linked,
    at: [3],
    send: [{ command: 'link', value: 'https://new.example/' }],
    expected: `<p>a${anchor('https://new.example/', 'bcd')}e</p>`,
  },
  {
    name: 'no address inside a link removes the whole link',
    html: linked,
    at: [3],
    send: [{ command: 'link' }],
    expected: '<p>abcde</p>',
  },
  {
    name: 'a selection that leaves a link is linked as it is',
    html: linked,
    at: [4, 6],
    send: [{ command: 'link', value: 'https://new.example/' }],
    expected: `<p>a${anchor('https://old.example/', 'bc')}${anchor('https://new.example/', 'de')}</p>`,
  },
]

it.for(cases)('$name', ({ html, at, send, expected }) => {
  const view = open(html, at)
  for (const command of send) execCommand(view, command)
  expect(written(view)).toBe(expected)
})

it('reports the formatting at the cursor, or the defaults', () => {
  // The first paragraph takes positions 0 to 3. The quote opens at 3, its paragraph at 4, and b
  // runs from 5 to 6, so 6 is the end of the quoted paragraph.
  const html =
    '<p>a</p><blockquote><p align="right"><b style="color:blue;font-size:48px">b</b></p></blockquote>'
  const attrsAt = (position: number) =>
    getTextAttrs(open(html, [position]).state, { color: 'red', fontname: 'Arial' })

  // The plain a has no marks and its paragraph no alignment, so these are fallbacks: the colour
  // passed in, and the built-in 20px and left.
  expect(attrsAt(1)).toMatchObject({ color: 'red', fontsize: '20px', align: 'left', blockquote: false })
  // At the end of a paragraph the text before the cursor counts.
  expect(attrsAt(6)).toMatchObject({
    bold: true,
    color: 'blue',
    fontsize: '48px',
    align: 'right',
    blockquote: true,
  })
})
