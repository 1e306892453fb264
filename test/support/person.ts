import x11, { type XDisplay, type XTest } from 'x11'
import { answer } from '@/shell/chromium/desktop'
import { readAccelerator } from '@/shell/chromium/keyboard'

export interface Person {
  point(x: number, y: number): Promise<void>
  click(x: number, y: number, button?: 1 | 3): Promise<void>
  doubleClick(x: number, y: number): Promise<void>
  /** Presses the button at one point and releases it at another. */
  drag(from: [x: number, y: number], to: [x: number, y: number]): Promise<void>
  /** Keys as Electron writes them: "Alt+F4". */
  press(accelerator: string): Promise<void>
  leave(): void
}

const event = { keyPress: 2, keyRelease: 3, buttonPress: 4, buttonRelease: 5, motion: 6 }
const modifierSymbols: [bit: number, symbol: number][] = [
  [1, 0xffe1],
  [4, 0xffe3],
  [8, 0xffe9],
  [64, 0xffeb],
]

/** Mouse and keyboard of a display. Its events reach every program there, like a real user's. */
export async function sitDownAt({ DISPLAY: display }: { DISPLAY: string }): Promise<Person> {
  const { client } = await answer<XDisplay>(reply => x11.createClient({ display }, reply))
  const test = await answer<XTest>(reply => client.require('xtest', reply))
  const keys = await answer<number[][]>(reply => client.GetKeyboardMapping(8, 248, reply))
  const code = (symbol: number) => 8 + keys.findIndex(symbols => symbols.includes(symbol))
  const rest = () => new Promise<void>(done => setTimeout(done, 60))
  const act = (type: number, detail: number, x = 0, y = 0) => test.FakeInput(type, detail, 0, 0, x, y)

  const person: Person = {
    async point(x, y) {
      act(event.motion, 0, x, y)
      await rest()
    },
    async click(x, y, button = 1) {
      await person.point(x, y)
      act(event.buttonPress, button)
      act(event.buttonRelease, button)
      await rest()
    },
    async doubleClick(x, y) {
      await person.point(x, y)
      // At once, so that it is one on a busy machine too.
      for (const type of [event.buttonPress, event.buttonRelease, event.buttonPress, event.buttonRelease]) {
        act(type, 1)
      }
      await rest()
    },
    async drag(from, to) {
      await person.point(...from)
      act(event.buttonPress, 1)
      await rest()
      await person.point((from[0] + to[0]) / 2, (from[1] + to[1]) / 2)
      await person.point(...to)
      act(event.buttonRelease, 1)
      await rest()
    },
    async press(accelerator) {
      const wanted = readAccelerator(accelerator)!
      const held = modifierSymbols.filter(([bit]) => wanted.modifiers & bit).map(([, symbol]) => symbol)
      const all = [...held, wanted.symbol].map(code)
      for (const key of all) act(event.keyPress, key)
      for (const key of all.reverse()) act(event.keyRelease, key)
      await rest()
    },
    leave: () => client.terminate(),
  }
  return person
}
