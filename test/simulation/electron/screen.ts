/*
 * Plays the part of Electron's `screen` for a simulated set of displays. Specs given to the
 * constructor or to `change` are completed into full displays, which the lookups then read.
 * Display bounds and the cursor are in DIPs, and the two conversion methods map points to and from
 * physical pixels. Changes are announced through the injected clock, so listeners run later than
 * the call.
 */
import { describe, displayEvents, displayMatching, displayNearest } from '@/shell/chromium/displays'
import { Emitter } from '@/shell/chromium/events'
import type { Display, Point, Rectangle } from 'electron'
import type { Clock } from './clock'

/** The work area leaves out the task bar or the menu bar if it isn't given. */
export type DisplaySpec = Pick<Display, 'id' | 'bounds'> & Partial<Pick<Display, 'workArea' | 'scaleFactor'>>

const barHeight = { win32: 48, darwin: 25 }

export class PlayedScreen extends Emitter {
  private displays: Display[] = []
  cursor: Point = { x: 0, y: 0 }

  constructor(
    private readonly system: 'win32' | 'darwin',
    private readonly clock: Clock,
    displays: DisplaySpec[],
  ) {
    super()
    this.displays = displays.map(each => this.complete(each))
  }

  private complete({ id, bounds, workArea, scaleFactor = 1 }: DisplaySpec): Display {
    const bar = barHeight[this.system]
    const top = this.system === 'darwin' ? bar : 0
    // For bounds of 1080 high at y 0, darwin gives a work area from y 25 with height 1055, and
    // win32 one from y 0 with height 1032.
    const area = workArea ?? { ...bounds, y: bounds.y + top, height: bounds.height - bar }
    return describe({ id, bounds, scaleFactor, workArea: area })
  }

  getAllDisplays(): Display[] {
    // Callers get their own array, but the display objects in it are shared.
    return [...this.displays]
  }

  getPrimaryDisplay(): Display {
    // The display at the origin is primary, else the first in the list, so at least one display is
    // needed.
    return this.displays.find(({ bounds }) => bounds.x === 0 && bounds.y === 0) ?? this.displays[0]!
  }

  getDisplayNearestPoint(point: Point): Display {
    return displayNearest(this.displays, point)
  }

  getDisplayMatching(rectangle: Rectangle): Display {
    return displayMatching(this.displays, rectangle)
  }

  getCursorScreenPoint(): Point {
    return { ...this.cursor }
  }

  /** On Windows, where a display begins in physical pixels: the primary one's lie before those to its right. */
  private originInPixels({ bounds, scaleFactor }: Display): Point {
    const primary = this.getPrimaryDisplay().scaleFactor
    // A display to the left is scaled by its own factor so that it ends where the primary begins:
    // x -1280 with width 1280 and factor 2 starts at -2560. One at x 1920 beside a primary of
    // factor 1.5 starts at 2880.
    const inPixels = (length: number) => Math.round(length * (length < 0 ? scaleFactor : primary))
    return { x: inPixels(bounds.x), y: inPixels(bounds.y) }
  }

  screenToDipPoint(point: Point): Point {
    const inPixels = this.displays.map(display => {
      const { width, height } = display.bounds
      const { scaleFactor } = display
      const size = { width: width * scaleFactor, height: height * scaleFactor }
      return { ...display, bounds: { ...this.originInPixels(display), ...size } }
    })
    // The nearest display is sought among pixel bounds because the point is in pixels. With an
    // origin of 2880 pixels, 1920 DIPs and factor 2, x 3080 becomes 1920 + 200 / 2 = 2020.
    const { id, bounds, scaleFactor } = displayNearest(inPixels, point)
    const own = this.displays.find(display => display.id === id)!.bounds
    return { x: own.x + (point.x - bounds.x) / scaleFactor, y: own.y + (point.y - bounds.y) / scaleFactor }
  }

  dipToScreenPoint(point: Point): Point {
    const display = displayNearest(this.displays, point)
    const origin = this.originInPixels(display)
    const inPixels = (length: number) => length * display.scaleFactor
    return {
      x: origin.x + inPixels(point.x - display.bounds.x),
      y: origin.y + inPixels(point.y - display.bounds.y),
    }
  }

  /** All displays as they are from now on. */
  change(specs: DisplaySpec[]): void {
    const before = this.displays
    this.displays = specs.map(each => this.complete(each))
    // The list is replaced before any event is sent, so a listener that asks for the displays
    // finds the new ones.
    for (const event of displayEvents(before, this.displays))
      this.clock.setImmediate(() => this.emit(...event))
  }
}
