import type { Display, Point, Rectangle } from 'electron'

/** What is known of a display; the rest follows from it. */
export type Found = Pick<Display, 'id' | 'bounds' | 'workArea' | 'scaleFactor'>

const overlap = (a: Rectangle, b: Rectangle): number =>
  Math.max(0, Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x)) *
  Math.max(0, Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y))

const distance = ({ x, y, width, height }: Rectangle, point: Point): number =>
  Math.hypot(
    Math.max(x - point.x, 0, point.x - (x + width - 1)),
    Math.max(y - point.y, 0, point.y - (y + height - 1)),
  )

export function displayNearest(displays: readonly Display[], point: Point): Display {
  const distances = displays.map(({ bounds }) => distance(bounds, point))
  return displays[distances.indexOf(Math.min(...distances))]!
}

/** The display that shows most of the rectangle, or the nearest when none shows any of it. */
export function displayMatching(displays: readonly Display[], rectangle: Rectangle): Display {
  const shares = displays.map(({ bounds }) => overlap(bounds, rectangle))
  const largest = Math.max(...shares)
  if (largest > 0) return displays[shares.indexOf(largest)]!
  const { x, y, width, height } = rectangle
  return displayNearest(displays, { x: x + width / 2, y: y + height / 2 })
}

type DisplayEvent = [name: string, event: object, display: Display, changedMetrics?: string[]]

/** In Electron's order. It emits each in a turn of its own, when `getAllDisplays` has the new state already. */
export function displayEvents(before: readonly Display[], after: readonly Display[]): DisplayEvent[] {
  // The program has just started.
  if (before.length === 0) return []
  const removed = before.filter(({ id }) => !after.some(display => display.id === id))
  const events: DisplayEvent[] = removed.map(display => ['display-removed', {}, display])
  for (const display of after) {
    const earlier = before.find(({ id }) => id === display.id)
    const metrics = earlier && changedMetrics(earlier, display)
    if (!metrics) events.push(['display-added', {}, display])
    else if (metrics.length > 0) events.push(['display-metrics-changed', {}, display, metrics])
  }
  return events
}

function changedMetrics(before: Display, after: Display): string[] {
  const metrics = ['bounds', 'workArea', 'scaleFactor'] as const
  return metrics.filter(metric => JSON.stringify(before[metric]) !== JSON.stringify(after[metric]))
}

export function describe(found: Found): Display {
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
