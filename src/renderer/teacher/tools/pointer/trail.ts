/** The laser's trail: a smooth line that fades from its old end. */

export interface TrailPoint {
  x: number
  y: number
  /** Milliseconds since the epoch. */
  time: number
  /** The first point of a stroke is not joined to the one before it. */
  startsStroke?: boolean
}

const lifetime = 1200
const lineWidth = 3
const color = '#ff2a1a'
const glow = { lineWidth: 9, opacity: 0.22 }

/** The one trail of the page. It outlives the tool, but not its points' lifetime. */
export const trail: TrailPoint[] = []

export function dropExpired(points: TrailPoint[], now: number): void {
  const firstAlive = points.findIndex(({ time }) => now - time < lifetime)
  points.splice(0, firstAlive < 0 ? points.length : firstAlive)
}

/** In CSS pixels. A multiple of 4, so that it is whole device pixels at 125 % and 150 % too. */
const grid = 64

/** The area that the drawn trail covers. It is rounded outwards to a grid, so that it seldom changes. */
export function trailArea(points: TrailPoint[]) {
  function extent(values: number[]): [start: number, length: number] {
    const start = Math.floor((Math.min(...values) - glow.lineWidth) / grid) * grid
    const end = Math.ceil((Math.max(...values) + glow.lineWidth) / grid) * grid
    return [start, end - start]
  }
  const [left, width] = extent(points.map(({ x }) => x))
  const [top, height] = extent(points.map(({ y }) => y))
  return { left, top, width, height }
}

const midpoint = (a: TrailPoint, b: TrailPoint) => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 })

/** Each point gives a curve between the midpoints to its neighbours. They meet without overlap, so they can fade. */
export function drawTrail(context: CanvasRenderingContext2D, points: TrailPoint[], now: number): void {
  context.strokeStyle = color
  points.forEach((point, index) => {
    const previous = points[index - 1]
    const next = points[index + 1]
    const start = previous && !point.startsStroke ? midpoint(previous, point) : point
    const end = next && !next.startsStroke ? midpoint(point, next) : point
    context.beginPath()
    context.moveTo(start.x, start.y)
    context.quadraticCurveTo(point.x, point.y, end.x, end.y)

    // Fully visible for the first half of its life.
    const opacity = Math.min(2 * (1 - (now - point.time) / lifetime), 1)
    context.globalAlpha = opacity * glow.opacity
    context.lineWidth = glow.lineWidth
    context.stroke()
    context.globalAlpha = opacity
    context.lineWidth = lineWidth
    context.stroke()
  })
}
