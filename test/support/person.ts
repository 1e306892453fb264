import x11, { type XDisplay, type XTest } from 'x11'
import { answer } from '@/shell/chromium/desktop'
import { readAccelerator } from '@/shell/chromium/keyboard'

/** Mouse and keyboard of a display. Their events reach every program there, like a real user's. */
export interface Person {
  point(x: number, y: number): Promise<void>
  click(x: number, y: number, button?: 1 | 3): Promise<void>
  doubleClick(x: number, y: number): Promise<void>
  /** Presses the button at one point and releases it at another, where `arrived` can delay that. */
  drag(from: [x: number, y: number], to: [x: number, y: number], arrived?: () => unknown): Promise<void>
  /** Keys as Electron writes them: "Alt+F4". `whileHeld` runs before they are released. */
  press(accelerator: string, whileHeld?: () => unknown): Promise<void>
  /** Small letters and digits. */
  type(text: string): Promise<void>
  leave(): void
}

/** What a desktop must be able to do for a `Person`. Keys are X's symbols. */
export interface Devices {
  move(x: number, y: number): unknown
  button(button: 1 | 3, isDown: boolean): unknown
  key(symbol: number, isDown: boolean): unknown
  leave(): void
}

const modifierSymbols: [bit: number, symbol: number][] = [
  [1, 0xffe1],
  [4, 0xffe3],
  [8, 0xffe9],
  [64, 0xffeb],
]

const rest = () => new Promise<void>(done => setTimeout(done, 60))

export function personAt({ move, button, key, leave }: Devices): Person {
  const person: Person = {
    async point(x, y) {
      await move(x, y)
      await rest()
    },
    async click(x, y, which = 1) {
      await person.point(x, y)
      await button(which, true)
      await button(which, false)
      await rest()
    },
    async doubleClick(x, y) {
      await person.point(x, y)
      // Without a rest, so that it is one on a busy machine too.
      for (const isDown of [true, false, true, false]) await button(1, isDown)
      await rest()
    },
    async drag(from, to, arrived) {
      await person.point(...from)
      await button(1, true)
      await rest()
      await person.point((from[0] + to[0]) / 2, (from[1] + to[1]) / 2)
      await person.point(...to)
      await arrived?.()
      await button(1, false)
      await rest()
    },
    async press(accelerator, whileHeld) {
      const wanted = readAccelerator(accelerator)!
      const held = modifierSymbols.filter(([bit]) => wanted.modifiers & bit).map(([, symbol]) => symbol)
      const all = [...held, wanted.symbol]
      for (const symbol of all) await key(symbol, true)
      await whileHeld?.()
      for (const symbol of all.reverse()) await key(symbol, false)
      await rest()
    },
    async type(text) {
      for (const letter of text) await person.press(letter)
    },
    leave,
  }
  return person
}

const event = { keyPress: 2, keyRelease: 3, buttonPress: 4, buttonRelease: 5, motion: 6 }

export async function sitDownAt({ DISPLAY: display }: { DISPLAY: string }): Promise<Person> {
  const { client } = await answer<XDisplay>(reply => x11.createClient({ display }, reply))
  const test = await answer<XTest>(reply => client.require('xtest', reply))
  const keys = await answer<number[][]>(reply => client.GetKeyboardMapping(8, 248, reply))
  const code = (symbol: number) => 8 + keys.findIndex(symbols => symbols.includes(symbol))
  const act = (type: number, detail: number, delay = 0, x = 0, y = 0) =>
    test.FakeInput(type, detail, delay, 0, x, y)
  return personAt({
    move: (x, y) => act(event.motion, 0, 0, x, y),
    // Of two clicks in the same millisecond, the window manager can lose one.
    button: (button, isDown) => act(isDown ? event.buttonPress : event.buttonRelease, button, 10),
    key: (symbol, isDown) => act(isDown ? event.keyPress : event.keyRelease, code(symbol)),
    leave: () => client.terminate(),
  })
}
