// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { elementTree } from './element-tree'

it('describes elements with their styles, and texts', () => {
  const root = document.createElement('div')
  root.innerHTML = '<p style="color: red; width: 5px; ; top"> a <img src="/b c.png"></p>'
  const image = { tagName: 'IMG', attributes: { src: '/b c.png' }, children: [], textContent: '' }
  // The text loses its first space, having nothing before it in the paragraph, and keeps the last
  // one because an inline image follows.
  const text = { attributes: {}, children: [], textContent: 'a ' }
  // Neither the empty declaration between two semicolons nor `top`, which has no value, gets an
  // entry.
  const style = { color: 'red', width: '5px' }
  const paragraph = { tagName: 'P', attributes: {}, style, children: [text, image], textContent: '' }
  expect(elementTree(root)).toEqual({
    tagName: 'DIV',
    attributes: {},
    children: [paragraph],
    textContent: '',
  })
})

it('keeps the spaces between words, not those between paragraphs', () => {
  const root = document.createElement('div')
  root.innerHTML =
    '<p>A <strong>spring</strong> <em>pulls</em> the mass.</p>\n<p>Always <u>&emsp;&nbsp;</u></p>\n'
  const textOf = ({ textContent, children }: ReturnType<typeof elementTree>): string =>
    textContent + children.map(textOf).join('')
  // The line breaks beside paragraphs vanish, since P is no inline tag. The em space and the
  // no-break space stay because only spaces, tabs and line breaks are trimmed.
  expect(textOf(elementTree(root))).toBe('A spring pulls the mass.Always \u2003\u00A0')
})
