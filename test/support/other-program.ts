import x11, { type XDisplay } from 'x11'
import { answer } from '@/shell/chromium/desktop'
import { readAccelerator } from '@/shell/chromium/keyboard'
import type { Rig } from './rig'
import type { Screen } from './screen'

/** Another program with a window of its own. `getsKey` is false while the client has taken that key from all programs. */
export async function startOtherProgram(rig: Rig, { env }: Screen) {
  const display = await answer<XDisplay>(reply => x11.createClient({ display: env.DISPLAY }, reply))
  const { client } = display
  const { root } = display.screen[0]!
  rig.onStop(() => client.terminate())
  const symbols = await answer<number[][]>(reply => client.GetKeyboardMapping(8, 248, reply))
  const id = client.AllocID()
  client.CreateWindow(id, root, 0, 0, 20, 20, 0, 0, 1, 0, { overrideRedirect: 1 })
  client.MapWindow(id)

  return {
    focus: () => client.SetInputFocus(id, 2),
    /** Only one program at a time can take a key. Meanwhile the client waits, or its own attempt could fail. */
    async getsKey(accelerator: string): Promise<boolean> {
      const { modifiers, symbol } = readAccelerator(accelerator)!
      const code = 8 + symbols.findIndex(all => all.includes(symbol))
      client.GrabServer()
      const isFree = await answer<void>(reply => client.GrabKey(root, 0, modifiers, code, 1, 1, reply)).then(
        () => true,
        () => false,
      )
      if (isFree) client.UngrabKey(root, code, modifiers)
      client.UngrabServer()
      return isFree
    },
  }
}
