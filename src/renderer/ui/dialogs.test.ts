// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { mount } from '@vue/test-utils'
import { useLumoConfirm, useOwnConfirm, type ConfirmOptions } from './use-lumo-confirm'
import { useToast, type ToastOptions } from './use-toast'

// jsdom does not implement `showModal`.
HTMLDialogElement.prototype.showModal = function () {
  // Tests judge a dialog by the elements in the document, so setting `open` is all that opening
  // has to do here.
  this.open = true
}
HTMLDialogElement.prototype.close = function () {
  this.open = false
}

// Toasts are found by their elements as well, so showing a popover needs no effect.
HTMLElement.prototype.showPopover = () => {}

/** A component that opens dialogs and toasts, as a page does. */
function caller() {
  // The `!` holds because `mount` runs the setup function before it returns, so all three are
  // assigned by the time they are handed out.
  let ask!: (options: ConfirmOptions) => void
  let askHere!: (options: ConfirmOptions) => void
  let tell!: (options: ToastOptions) => void
  const page = mount(
    defineComponent(() => {
      // Vue knows the current component only while setup runs, and boxes are kept per component.
      // Calling these here gives each `caller()` boxes of its own.
      ask = useLumoConfirm()
      askHere = useOwnConfirm()
      tell = useToast()
      return () => h('main')
    }),
  )
  return { ask, askHere, tell, leave: () => page.unmount() }
}

/**
 * Texts come in document order. `openBox` appends to the root, so that is also the order in which
 * boxes were opened.
 */
const texts = (selector: string) => [...document.querySelectorAll(selector)].map(each => each.textContent)
const dialogs = () => texts('.message-header')
const toasts = () => texts('.toast')
/**
 * Takes the last button with that label, which belongs to the newest box: with 'other' and
 * 'second' both open, 'OK' presses the one in 'second'. If there is no such button nothing
 * happens, and the expectations that follow have to notice.
 */
const press = (text: string) => {
  const button = [...document.querySelectorAll('button')].findLast(each => each.textContent.trim() === text)
  button?.click()
}

beforeEach(() => {
  vi.useFakeTimers()
  // Drops whatever boxes the previous test left behind, and provides the root that `openBox` looks
  // for.
  document.body.innerHTML = '<div id="app"></div>'
})
afterEach(() => vi.useRealTimers())

it("replaces a component's own dialog without a callback, and leaves others alone", () => {
  const [home, panel] = [caller(), caller()]
  const confirm = vi.fn()
  const onClose = vi.fn()
  home.ask({ data: { title: 'first', confirmText: 'OK' }, confirm, onClose })
  panel.ask({ data: { title: 'other', confirmText: 'OK' } })
  // A toast has a slot of its own beside the dialog's, so the next `ask` still finds 'first' and
  // closes it.
  home.tell({ message: 'between' })
  home.ask({ data: { title: 'second', confirmText: 'OK' }, confirm })
  expect(dialogs()).toEqual(['other', 'second'])
  // Joins the calls of both mocks: an empty list means that replacing 'first' ran neither its
  // `confirm` nor its `onClose`.
  expect([confirm, onClose].flatMap(each => each.mock.calls)).toEqual([])
  press('OK')
  expect(confirm).toHaveBeenCalledOnce()
  expect(dialogs()).toEqual(['other'])
})

it('closes a dialog after its callback, which may toast or ask again', () => {
  const { ask, tell } = caller()
  const data = { title: 'ask', confirmText: 'OK', cancelText: 'No', showCancel: true }
  ask({ data, confirm: () => tell({ message: 'done' }) })
  press('OK')
  expect([dialogs(), toasts()]).toEqual([[], ['done']])

  // The callback opens 'sure?' for the same component while the pressed dialog is still being
  // dealt with. Closing that dialog afterwards must affect its own box only; closing the
  // component's latest box would take 'sure?' away.
  ask({ data, cancel: () => ask({ data: { ...data, title: 'sure?' } }) })
  press('No')
  expect(dialogs()).toEqual(['sure?'])
})

it("takes a component's own question away with it, and asks none afterwards", () => {
  const { askHere, leave } = caller()
  askHere({ data: { title: 'resume?' } })
  expect(dialogs()).toEqual(['resume?'])
  leave()
  // The component is gone by now, so the question must not appear at all: nothing would be left to
  // take it away.
  askHere({ data: { title: 'resume?' } })
  expect(dialogs()).toEqual([])
})

it('shows markup only where it is asked for', () => {
  // Had the message been parsed as markup, `textContent` would be 'x', a line break and 'y',
  // without the tags.
  caller().ask({ data: { message: '<b>x</b>\ny' } })
  expect(texts('.message-content')).toEqual(['<b>x</b>\ny'])
})

it('keeps a toast for its time, or until the next one', () => {
  const { tell, leave } = caller()
  tell({ message: 'short' })
  // Pins the default duration to 2000 ms: the toast is there after 1999 and gone one later.
  vi.advanceTimersByTime(1999)
  expect(toasts()).toEqual(['short'])
  vi.advanceTimersByTime(1)
  expect(toasts()).toEqual([])

  // A duration of 0 sets no time limit. Such a toast stays until the component's next toast
  // replaces it or the component unmounts.
  tell({ message: 'lasting', duration: 0 })
  vi.advanceTimersByTime(60_000)
  expect(toasts()).toEqual(['lasting'])
  tell({ message: 'next', duration: 0 })
  expect(toasts()).toEqual(['next'])
  leave()
  expect(toasts()).toEqual([])
})

it('chooses the icon of a toast', () => {
  const { tell } = caller()
  const icon = (type?: unknown) => {
    // The cast lets the cases include values outside the declared type. Each toast replaces the
    // one before, so the query below sees the current icon only.
    tell({ message: '', type: type as ToastOptions['type'] })
    return document.querySelector('.toast use')?.getAttribute('href')
  }
  const cases = [undefined, '', 0, 'info', 'success', 1, 'warning', 'error', 2, 'strange']
  // No type, an empty one and 0 count as 'info', 1 as 'success' and 2 as 'error'. An unknown type
  // gets no `use` element at all, hence `undefined` rather than `null`.
  expect(cases.map(icon)).toEqual([
    ...Array(4).fill('#iconinfo'),
    '#iconsuccess',
    '#iconsuccess',
    '#iconwarning',
    '#iconerror',
    '#iconerror',
    undefined,
  ])
})
