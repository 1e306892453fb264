/*
 * Plays X events into a NewWindows whose desktop notes focus changes and withdrawals, then
 * compares the notes with the expected list. The cases differ in when the prompt gets the focus
 * and whether it keeps it.
 */
import { expect, it, vi } from 'vitest'
import type { XEvent } from 'x11'
import type { Desktop } from './desktop'
import { NewWindows } from './new-windows'

const root = 1
const overlay = 2
const prompt = 3

function openPrompt(changes: Partial<XEvent>[]): { calls: string[]; windows: NewWindows } {
  const calls: string[] = []
  const client = {
    ChangeWindowAttributes() {},
    MoveWindow() {},
    SetInputFocus: (wid: number) => void calls.push(`focus ${wid}`),
  }
  const desktop = { root, client, numberMask: 0xff, listen() {}, text: async () => '' }
  const withdraw = (wid: number) => void calls.push(`withdraw ${wid}`)
  const windows = new NewWindows({ ...desktop, withdraw } as unknown as Desktop)
  // Starts the ten seconds in which prompts are hidden, so it comes before the events.
  windows.hideCapturePrompts()
  windows.onEvent({ name: 'CreateNotify', wid: prompt, parent: root } as XEvent)
  for (const change of changes) windows.onEvent(change as XEvent)
  return { calls, windows }
}

it('returns the focus that the browser’s sharing notice took before it could be hidden', async () => {
  const framed = { name: 'ReparentNotify', wid: prompt }
  const taken = [
    { name: 'FocusOut', wid: overlay },
    { name: 'FocusIn', wid: prompt },
  ]
  const returned = openPrompt([framed, ...taken])
  // The list also fixes the order: focus first, then withdrawal. Polling is needed because the
  // work goes on after onEvent has returned.
  await vi.waitFor(() => expect(returned.calls).toEqual([`focus ${overlay}`, `withdraw ${prompt}`]))

  // The events arrive when it has been hidden already.
  const late = openPrompt([framed])
  await vi.waitFor(() => expect(late.calls).toEqual([`withdraw ${prompt}`]))
  // Nothing is awaited after these, so the focus must be back when onEvent returns.
  for (const event of taken) late.windows.onEvent(event as XEvent)
  expect(late.calls).toEqual([`withdraw ${prompt}`, `focus ${overlay}`])

  // The prompt has lost the focus again, so returning it would take it from its new owner.
  const movedOn = openPrompt([framed, ...taken, { name: 'FocusOut', wid: prompt }])
  await vi.waitFor(() => expect(movedOn.calls).toEqual([`withdraw ${prompt}`]))
})
