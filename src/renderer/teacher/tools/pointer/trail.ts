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
