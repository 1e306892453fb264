// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { h } from 'vue'
import DialogFrame from './dialog-frame.vue'
import SelectOptions from './select-options.vue'
import { listenForEscape } from './use-escape'

// jsdom does not implement `showModal`.
HTMLDialogElement.prototype.showModal = HTMLDialogElement.prototype.close = () => {}
Element.prototype.scrollIntoView = () => {}

it('closes what was opened last, once for each press, and never a dialog with its file chooser', async () => {
  listenForEscape()
  const list = () => [
    h(SelectOptions<number>, { val: 1, option: { list: [{ title: 'one', val: 1 }] } }),
    h('input', { type: 'file' }),
  ]
  const dialog = mount(DialogFrame, {
    props: { title: '' },
    slots: { default: list },
    attachTo: document.body,
  })
  const isOpen = () => dialog.get('[role=combobox]').attributes('aria-expanded')
  // Fired inside the dialog, so that the event passes the window's capturing listener first. The
  // result tells whether the browser's own reaction to Escape was prevented.
  const press = async (repeat = false) => {
    const event = new KeyboardEvent('keydown', { key: 'Escape', repeat, bubbles: true, cancelable: true })
    dialog.get('input').element.dispatchEvent(event)
    await dialog.vm.$nextTick()
    return event.defaultPrevented
  }

  await dialog.get('.select-options').trigger('click')
  expect(isOpen()).toBe('true')
  expect(await press()).toBe(true)
  // A held key repeats. The repeat is still prevented, but it closes no layer, so the dialog under
  // the list stays.
  expect(await press(true)).toBe(true)
  // A file input's `cancel` event bubbles up to the dialog, which has an event of the same name;
  // it must not count as closing.
  await dialog.get('[type=file]').trigger('cancel', { bubbles: true })
  expect([isOpen(), dialog.emitted('close')]).toEqual(['false', undefined])

  // With the list gone, the dialog is the topmost layer.
  await press()
  expect(dialog.emitted('close')).toHaveLength(1)
  dialog.unmount()
})
