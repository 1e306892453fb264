// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import MarkdownText from './markdown-text.vue'

it('keeps a picture while a text before or after it changes', async () => {
  const view = mount(MarkdownText, { props: { text: 'one two\n\n![](https://a.example/1)\n\nthree' } })
  const picture = () => view.element.querySelector('img')
  const first = picture()!
  // The added "more" moves the picture from the second block to the third. The check is for the
  // same element, since a new img would have to load its picture again.
  await view.setProps({ text: 'one <b>two</b>\n\nmore\n\n![](https://a.example/1)\n\nthree' })
  expect(picture()).toBe(first)
  await view.setProps({ text: 'one <b>two</b>\n\nmore\n\n![](https://a.example/1)\n\n**three**\n\nfour' })
  expect(picture()).toBe(first)
  expect(view.text().split(/\s+/)).toEqual(['one', 'two', 'more', 'three', 'four'])
  await view.setProps({ text: 'three' })
  expect(view.element.innerHTML.trim()).toBe('<p>three</p>')
})

it('loads pictures only as those of students are loaded, and leaves out what has no such address', () => {
  const address = 'https://a.example/1'
  const text = [
    `![one](${address}) ![two](data:image/svg+xml,%3Csvg/%3E)`,
    `<picture><source srcset="${address}"><img src="${address}" srcset="${address} 2x"></picture>`,
    `<video src="${address}"></video><audio><source src="${address}"></audio><svg><image href="${address}"/></svg><b style="background: url(${address})">b</b>`,
    `<b style="--a:URL(${address});background:var(--a)">c</b> <svg><path mask="url(${address}#a)"/></svg>`,
    '<b style="color:rgb(1, 2, 3)">d</b>',
  ].join('\n\n')
  const { element } = mount(MarkdownText, { props: { text } })
  const guarded = `/foreign-picture/${encodeURIComponent(address)}`
  // What is left is "one" and the img of the picture element. The data address gives no picture,
  // so its alt text takes its place.
  expect([...element.querySelectorAll('img')].map(image => image.getAttribute('src'))).toEqual([
    guarded,
    guarded,
  ])
  expect(element.innerHTML).not.toContain(address)
  expect(element.textContent).toContain('two')
  // A color function loads nothing, so this style has to outlast the removal of the others.
  expect(element.innerHTML).toContain('color:rgb(1, 2, 3)')
})
