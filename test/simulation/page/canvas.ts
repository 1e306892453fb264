import type { DOMWindow } from 'jsdom'

/** The lines on a canvas or a picture, each by its height: whoever writes on a board gives every line one of its own. */
const lines = new WeakMap<object, Set<number>>()

export function linesOn(surface: object): Set<number> {
  if (!lines.has(surface)) lines.set(surface, new Set())
  return lines.get(surface)!
}

const mark = 'lines:'

/** What a file or an address with a picture of a canvas holds. */
export const encodeLines = (canvas: object): string => mark + [...linesOn(canvas)].join()

export function keepLines(picture: object, content: string): void {
  if (!content.startsWith(mark)) return
  const heights = content.slice(mark.length)
  lines.set(picture, new Set(heights ? heights.split(',').map(Number) : []))
}

/** What a canvas needs to have lines. All else is drawn without effect. */
export function drawingOn(canvas: HTMLCanvasElement, silent: object): object {
  const own = linesOn(canvas)
  let path: number[] = []
  const drawing: Record<string | symbol, unknown> = {
    canvas,
    beginPath: () => void (path = []),
    moveTo: (_x: number, y: number) => void path.push(y),
    lineTo: (_x: number, y: number) => void path.push(y),
    stroke: () => path.forEach(y => own.add(Math.round(y))),
    drawImage: (picture: object) => linesOn(picture).forEach(y => own.add(y)),
    clearRect(_x: number, y: number, _width: number, height: number) {
      for (const line of own) if (line >= y && line <= y + height) own.delete(line)
    },
  }
  return new Proxy(silent, { get: (target, name) => drawing[name] ?? Reflect.get(target, name) })
}

/** Giving a canvas a size empties it. */
export function emptyWhenSized({ HTMLCanvasElement }: DOMWindow): void {
  for (const name of ['width', 'height'] as const) {
    const { get, set } = Object.getOwnPropertyDescriptor(HTMLCanvasElement.prototype, name)!
    Object.defineProperty(HTMLCanvasElement.prototype, name, {
      ...{ configurable: true, enumerable: true, get },
      set(this: HTMLCanvasElement, value: number) {
        linesOn(this).clear()
        set!.call(this, value)
      },
    })
  }
}
