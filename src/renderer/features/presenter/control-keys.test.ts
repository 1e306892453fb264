// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { isForControl } from './control-keys'

const keys = [' ', 'n', 'Enter', 'ArrowLeft', 'PageDown']

// `own` lists the keys that `isForControl` claims, in the order of `keys`, since the comparison at
// the end depends on order. PageDown stays with a filled textarea, but not with an input or an
// empty textarea.
it.each([
  { control: '<input value="a">', own: [' ', 'n', 'Enter', 'ArrowLeft'] },
  { control: '<input>', own: [' ', 'n', 'Enter'] },
  { control: '<textarea>a</textarea>', own: keys },
  { control: '<textarea></textarea>', own: [' ', 'n', 'Enter'] },
  { control: '<video></video>', state: { paused: false, ended: false }, own: [' ', 'ArrowLeft'] },
  { control: '<video></video>', state: { paused: true, ended: false }, own: [' '] },
  { control: '<video></video>', state: { paused: true, ended: true }, own: [] },
  { control: '<button>a</button>', own: [] },
])('leaves $own to $control ($state)', ({ control, state = {}, own }) => {
  document.body.innerHTML = control
  const target = document.body.firstElementChild!
  // `paused` and `ended` are read-only on a media element, so the state is defined on the element
  // itself, hiding the inherited getters.
  for (const [name, value] of Object.entries(state)) Object.defineProperty(target, name, { value })
  const taken: string[] = []
  // The event bubbles up to the body, while its target remains the control.
  document.body.addEventListener('keydown', event => void (isForControl(event) && taken.push(event.key)))
  for (const key of keys) target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  expect(taken).toEqual(own)
})
