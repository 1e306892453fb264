// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import SelectOptions from './select-options.vue'

const list = ['one', 'two', 'three'].map((title, index) => ({ title, val: index + 1 }))
/**
 * Given props override the defaults. The control is attached to the document because `isVisible`
 * is reliable only there.
 */
const select = (props: { val?: number; option?: object; force?: boolean } = {}) =>
  mount(SelectOptions<number>, { props: { val: 1, option: { list }, ...props }, attachTo: document.body })

Element.prototype.scrollIntoView = () => {} // jsdom has no layout: every box starts at 0
beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

// Pins the limit for three items: 165 pixels are enough to open downward, 164 are not. `force`
// opens upward however much room there is.
it.each([
  { room: 164, up: true },
  { room: 165, up: false },
  { room: 1000, force: true, up: true },
])('opens upward: $up, with $room pixels', async ({ room, force, up }) => {
  const control = select({ option: { list, containerHeight: room }, force })
  await vi.advanceTimersByTimeAsync(1000)
  expect(control.get('ul').classes('up')).toBe(up)
})

it('tells the choice once and closes, by mouse and by keyboard', async () => {
  const control = select()
  const isOpen = () => control.get('ul').isVisible()
  await control.trigger('click')
  expect(isOpen()).toBe(true)
  await control.findAll('li')[2]!.trigger('click')
  expect(isOpen()).toBe(false)

  const field = control.get('input')
  // Nothing feeds the first choice back, so `val` is still 1 and the keys end on the second item.
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter']) await field.trigger('keydown', { key })
  expect(isOpen()).toBe(false)
  // One entry per choice: 3 from the click, 2 from the keyboard. A choice told twice would add
  // another.
  expect(control.emitted('change')).toEqual([[3], [2]])

  await control.trigger('click')
  await field.trigger('blur')
  // Losing focus closes the list as well, though the test allows it 210 ms to do so.
  await vi.advanceTimersByTimeAsync(210)
  expect(isOpen()).toBe(false)
})

it('shows the placeholder while no item has the value', () => {
  // No item has the value 9, so the field must stay empty, not show the number; the placeholder is
  // visible only then.
  const { value, placeholder } = select({ val: 9, option: { list, placeholder: 'choose' } }).get(
    'input',
  ).element
  expect([value, placeholder]).toEqual(['', 'choose'])
})
