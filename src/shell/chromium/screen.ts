import type { Display, Point, Rectangle, Screen } from 'electron'
import type { EventEmitter } from 'node:events'
import { Emitter } from './events'
import { readFileSync, watchFile } from 'node:fs'
import type { Desktop } from './desktop'

type Found = Pick<Display, 'id' | 'bounds' | 'workArea' | 'scaleFactor'>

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

const overlap = (a: Rectangle, b: Rectangle): number =>
  Math.max(0, Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x)) *
  Math.max(0, Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y))

const distance = ({ x, y, width, height }: Rectangle, point: Point): number =>
  Math.hypot(
    Math.max(x - point.x, 0, point.x - (x + width - 1)),
    Math.max(y - point.y, 0, point.y - (y + height - 1)),
  )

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

  getPrimaryDisplay(): Display {
    return this.displays.find(({ bounds }) => bounds.x === 0 && bounds.y === 0) ?? this.displays[0]!
  }

  getDisplayNearestPoint(point: Point): Display {
    const distances = this.displays.map(({ bounds }) => distance(bounds, point))
    return this.displays[distances.indexOf(Math.min(...distances))]!
  }

  /** The display that shows most of the rectangle, or the nearest when none shows any of it. */
  getDisplayMatching(rectangle: Rectangle): Display {
    const shares = this.displays.map(({ bounds }) => overlap(bounds, rectangle))
    const largest = Math.max(...shares)
    if (largest > 0) return this.displays[shares.indexOf(largest)]!
    const { x, y, width, height } = rectangle
    return this.getDisplayNearestPoint({ x: x + width / 2, y: y + height / 2 })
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
    for (const display of this.displays) {
      const earlier = before.find(({ id }) => id === display.id)
      const changed = earlier ? changedMetrics(earlier, display) : []
      if (!earlier && before.length > 0) this.emit('display-added', {}, display)
      if (changed.length > 0) this.emit('display-metrics-changed', {}, display, changed)
    }
    for (const display of before) {
      if (!found.some(({ id }) => id === display.id)) this.emit('display-removed', {}, display)
    }
  }
}

function changedMetrics(before: Display, after: Display): string[] {
  const metrics = ['bounds', 'workArea', 'scaleFactor'] as const
  return metrics.filter(metric => JSON.stringify(before[metric]) !== JSON.stringify(after[metric]))
}

function describe(found: Found): Display {
  const { width, height } = found.bounds
  return {
    ...found,
    size: { width, height },
    workAreaSize: { width: found.workArea.width, height: found.workArea.height },
    rotation: 0,
    internal: false,
    label: `Display ${found.id}`,
    touchSupport: 'unknown',
  } as Display
}

export const screen = new ShellScreen()
