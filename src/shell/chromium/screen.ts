import type { Display, Point, Rectangle, Screen } from 'electron'
import type { EventEmitter } from 'node:events'
import { Emitter } from './events'
import { readFileSync, watchFile } from 'node:fs'
import type { Desktop } from './desktop'
import { describe, displayEvents, displayMatching, displayNearest, type Found } from './displays'

/**
 * Displays for a machine that has one screen or none: LUMORA_DISPLAYS="1920x1080+0+0 1280x720+1920+0@1.5",
 * size, place and scale of each. They share the one X screen. The variable may also name a file that holds
 * such a list; changing the file plugs displays in and out. `2:1280x720+1920+0` keeps its number 2 when the
 * first one goes.
 */
function parseDisplays(text: string, usualScale = 1): Found[] {
  const displays: Found[] = []
  for (const item of text.split(/\s+/).filter(Boolean)) {
    const [, id, width, height, x, y, scale] =
      /^(?:(\d+):)?(\d+)x(\d+)([+-]\d+)([+-]\d+)(?:@([\d.]+))?$/.exec(item) ?? []
    if (!width) throw new Error(`LUMORA_DISPLAYS: "${item}" is no display; write for example 1920x1080+0+0`)
    const bounds = { x: Number(x), y: Number(y), width: Number(width), height: Number(height) }
    displays.push({
      id: Number(id ?? displays.length + 1),
      bounds,
      workArea: bounds,
      scaleFactor: Number(scale ?? usualScale),
    })
  }
  return displays
}

class ShellScreen extends Emitter implements Partial<Omit<Screen, keyof EventEmitter>> {
  private displays: Display[] = []
  private scale = 1
  private cursor: Point = { x: 0, y: 0 }
  /** True when the displays are only parts of what the window manager takes for one. */
  declared = false

  async start(scale: number, desktop?: Desktop): Promise<void> {
    this.scale = scale
    const setting = process.env['LUMORA_DISPLAYS']
    if (setting) {
      this.declared = true
      const isFile = !/^(\d+:)?\d+x/.test(setting)
      const read = () => this.update(parseDisplays(isFile ? readFileSync(setting, 'utf8') : setting, scale))
      read()
      if (isFile) watchFile(setting, { interval: 100, persistent: false }, read)
    } else if (desktop) {
      this.update(await desktop.displays())
      desktop.onDisplaysChanged(displays => this.update(displays))
    } else {
      this.update(parseDisplays('1920x1080+0+0', scale))
    }
    if (desktop) this.followCursor(desktop)
  }

  getAllDisplays(): Display[] {
    return [...this.displays]
  }

  /** It is listed first, wherever it stands. */
  getPrimaryDisplay(): Display {
    return this.displays[0]!
  }

  getDisplayNearestPoint(point: Point): Display {
    return displayNearest(this.displays, point)
  }

  getDisplayMatching(rectangle: Rectangle): Display {
    return displayMatching(this.displays, rectangle)
  }

  /** An X screen has one scale for all its displays. */
  screenToDipPoint({ x, y }: Point): Point {
    return { x: x / this.scale, y: y / this.scale }
  }

  dipToScreenPoint({ x, y }: Point): Point {
    return { x: x * this.scale, y: y * this.scale }
  }

  getCursorScreenPoint(): Point {
    return { ...this.cursor }
  }

  /** Electron answers at once where the pointer is; here the X server has to be asked ahead. */
  private followCursor(desktop: Desktop): void {
    const ask = () =>
      desktop.pointer().then(
        point => (this.cursor = point),
        () => {},
      )
    setInterval(ask, 50).unref()
  }

  private update(found: Found[]): void {
    if (found.length === 0) return // a file that is just being written
    const before = this.displays
    this.displays = found.map(describe)
    for (const event of displayEvents(before, this.displays)) setImmediate(() => this.emit(...event))
  }
}

export const screen = new ShellScreen()
