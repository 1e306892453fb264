// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import MarkdownText from './markdown-text.vue'

it('keeps a picture while a text before or after it changes', async () => {
  const view = mount(MarkdownText, { props: { text: 'one two\n\n![](a.png)\n\nthree' } })
  const picture = () => view.element.querySelector('img')
  const first = picture()!
  await view.setProps({ text: 'one <b>two</b>\n\nmore\n\n![](a.png)\n\nthree' })
  expect(picture()).toBe(first)
  await view.setProps({ text: 'one <b>two</b>\n\nmore\n\n![](a.png)\n\n**three**\n\nfour' })
  expect(picture()).toBe(first)
  expect(view.text().split(/\s+/)).toEqual(['one', 'two', 'more', 'three', 'four'])
  await view.setProps({ text: 'three' })
  expect(view.element.innerHTML.trim()).toBe('<p>three</p>')
})
