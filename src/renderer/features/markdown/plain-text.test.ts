// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { stripMarkdown } from './plain-text'

it('strips markdown for speech', () => {
  const text =
    '# Title\n\n\n- item with **bold** and [a link](https://a.example)\n---\n> *quoted* <b>text</b>\n'
  expect(stripMarkdown(text)).toBe('Title\nitem with bold and a link\nquoted text')
  // A formula is passed on as its source with the dollars, so "<a" in it is not taken for a tag.
  expect(stripMarkdown('若$x<a$则<b>减</b>&emsp;，若$x>a$则增<br />')).toBe('若$x<a$则减\u2003，若$x>a$则增')
  expect(stripMarkdown('若 x<y 且 y>z，a<b and c>d，则 2*3*4=24，x**2+y**2')).toBe(
    '若 x<y 且 y>z，a<b and c>d，则 2*3*4=24，x**2+y**2',
  )
  // The outer stars are emphasis and vanish, while the one between two words multiplies and stays,
  // as do those with spaces around them.
  expect(stripMarkdown('~~错~~**总价=单价*数量**，*见下* 3 * 4 * 5')).toBe('错总价=单价*数量，见下 3 * 4 * 5')
  expect(stripMarkdown('Dear <Name>, a <font color="red">List<String></font>')).toBe(
    'Dear <Name>, a List<String>',
  )
  expect(stripMarkdown('**(1)**[Text](https://a.example)')).toBe('(1)Text')
  expect(stripMarkdown(undefined)).toBe('')
})
