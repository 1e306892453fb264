// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { createVNode, render } from 'vue'
import RichRemark from './rich-remark.vue'

it('shows the shapes from top to bottom, with their markup cleaned', () => {
  const text = (top: number, html: string) => ({ top, paragraphs: [{ lines: [{ html }] }] })
  // The tops are out of order, so the expected a, b, c can come only from sorting by `top`. The
  // click handler and the style element must go, while the harmless bold tag stays.
  const shapes = [text(300, '<b onclick="steal()">c</b>'), text(100, 'a<style>*{}</style>'), text(200, 'b')]
  const host = document.createElement('div')
  render(createVNode(RichRemark, { shapes }), host)
  expect([...host.querySelectorAll('.line')].map(line => line.innerHTML)).toEqual(['a', 'b', '<b>c</b>'])
})
