import { expect, it, vi } from 'vitest'
import type { XEvent } from 'x11'
import type { Desktop } from './desktop'
import { NewWindows } from './new-windows'

const root = 1
const overlay = 2
const prompt = 3

function openPrompt(changes: Partial<XEvent>[]): string[] {
  const calls: string[] = []
  const client = {
    ChangeWindowAttributes() {},
    MoveWindow() {},
    SetInputFocus: (wid: number) => void calls.push(`focus ${wid}`),
  }
  const desktop = { root, client, numberMask: 0xff, listen() {}, text: async () => '' }
  const withdraw = (wid: number) => void calls.push(`withdraw ${wid}`)
  const windows = new NewWindows({ ...desktop, withdraw } as unknown as Desktop)
  windows.hideCapturePrompts()
  windows.onEvent({ name: 'CreateNotify', wid: prompt, parent: root } as XEvent)
  for (const change of changes) windows.onEvent(change as XEvent)
  return calls
}

it('returns the focus that the browser’s sharing notice took before it could be hidden', async () => {
  const framed = { name: 'ReparentNotify', wid: prompt }
  const taken = [
    { name: 'FocusOut', wid: overlay },
    { name: 'FocusIn', wid: prompt },
  ]
  const returned = openPrompt([framed, ...taken])
  await vi.waitFor(() => expect(returned).toEqual([`focus ${overlay}`, `withdraw ${prompt}`]))

  const movedOn = openPrompt([framed, ...taken, { name: 'FocusOut', wid: prompt }])
  await vi.waitFor(() => expect(movedOn).toEqual([`withdraw ${prompt}`]))
})
