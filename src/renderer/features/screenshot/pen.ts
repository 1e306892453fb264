import type { Point } from './geometry'

/** In the order of the swatches. The keys are internal and do not all match their colours. */
export const penColors = {
  red: '#FF3F00',
  green: '#00C2FF',
  blue: '#6EEB00',
  yellow: '#FFEC00',
  gray: '#7A7A7A',
  white: '#FFFFFF',
} as const

export const penWidths = [2, 5, 8] as const

export interface PenSettings {
  lineWidth: number
  fillStyle: keyof typeof penColors
}

export interface PenPoint extends Point {
  /** From 0 to 1. */
  pressure: number
}

/** A quadratic curve. Its points are in CSS pixels and its width is in canvas pixels. */
export interface Curve {
  start: Point
  control: Point
  end: Point
  width: number
}

/** A larger drop in pressure between two points is drawn in steps, so that the line tapers. */
const suddenDrop = 0.1
const pressureStep = 0.02

function between(from: PenPoint, to: PenPoint, share: number): PenPoint {
  const mix = (key: keyof PenPoint) => from[key] + (to[key] - from[key]) * share
  return { x: mix('x'), y: mix('y'), pressure: mix('pressure') }
}

/** The control and end points of the curves that lead from the older point towards the newer one. */
function handlePenPressure(older: PenPoint, newer: PenPoint): [control: PenPoint, end: PenPoint][] {
  const drop = older.pressure - newer.pressure
  if (drop <= suddenDrop) return [[older, { ...between(older, newer, 0.5), pressure: newer.pressure }]]
  const steps = Math.floor(drop / pressureStep)
  const at = (step: number) => between(older, newer, step / steps)
  return Array.from({ length: Math.ceil(steps / 2) }, (_, index) => [at(2 * index), at(2 * index + 1)])
}

/** One stroke from press to release. It keeps its curves, so that it can be drawn again after an undo. */
export class Stroke {
  readonly curves: Curve[] = []
  private pointCount = 1
  private newest: PenPoint
  private lastDrawn: Point

  constructor(
    press: PenPoint,
    private readonly lineWidth: number,
    readonly color: string,
  ) {
    this.newest = this.lastDrawn = press
  }

  /** Returns the curves that this point adds. */
  add(point: PenPoint, { isRelease = false } = {}): Curve[] {
    const older = this.newest
    const known = this.curves.length
    this.newest = point
    if (++this.pointCount >= 3) {
      for (const [control, end] of handlePenPressure(older, point)) {
        // An input without pressure keeps the width.
        const width = end.pressure * this.lineWidth || (this.curves.at(-1)?.width ?? this.lineWidth)
        this.curves.push({ start: this.lastDrawn, control, end, width })
        if (!isRelease) this.lastDrawn = end
      }
    } else if (isRelease) {
      this.curves.push({ start: point, control: point, end: point, width: this.lineWidth })
    }
    return this.curves.slice(known)
  }
}

export function drawCurves(
  context: CanvasRenderingContext2D,
  curves: Curve[],
  color: string,
  ratio: number,
): void {
  context.strokeStyle = context.fillStyle = color
  context.lineCap = context.lineJoin = 'round'
  for (const curve of curves) drawCurve(context, curve, ratio)
}

function drawCurve(
  context: CanvasRenderingContext2D,
  { start, control, end, width }: Curve,
  ratio: number,
): void {
  context.beginPath()
  if (start === end) {
    // A canvas may skip a line without length.
    context.arc(end.x * ratio, end.y * ratio, width / 2, 0, 2 * Math.PI)
    return context.fill()
  }
  context.lineWidth = width
  context.moveTo(start.x * ratio, start.y * ratio)
  context.quadraticCurveTo(control.x * ratio, control.y * ratio, end.x * ratio, end.y * ratio)
  context.stroke()
}
