/** Turns the touches of a light-sensing board into strokes on the canvas and for the class. */
import { marksBetween, type Mark, type Point } from '@/renderer/features/board/painter'
import type { PaintData, StrokePoint } from '@/shared/records/board'
import type { WrittenStroke } from './board-input'

type PaintPoint = PaintData['frames'][number][number]
/** In canvas pixels. */
type Touch = Required<StrokePoint> & { ts: number }

const [pen, eraser] = [0, 1] as const
const [up, down, move] = [0, 1, 2] as const
/** A longer pause between two points of a contact, in milliseconds, starts a new stroke. */
const maxGap = 500
/** A pen draws this much of its contact's size. */
const penShare = 0.4

export interface LightBoardHost {
  size: () => { devwidth: number; devheight: number }
  lineWidth: () => number
  /** The line has the width of its end. */
  drawLine: (from: Point, to: Mark) => void
  eraseLine: (mark: Mark) => void
  sendCoords: (stroke: WrittenStroke) => void
}

/** The frame reports noise along its edges, and a hand on the chalk tray. */
const workingAreaHitText = ({ x, y }: Point, { dev_width: width, dev_height: height }: PaintData) =>
  x > 0.005 * width && x < 0.995 * width && y > 0.005 * height && y < 0.984 * height

export function createLightBoard(host: LightBoardHost) {
  /** The one contact that is writing, with its last point. */
  let dataDic: { id: number; last: Touch } | undefined
  let coords: StrokePoint[] = []
  /** The first pending point has been sent, and only links the next piece of the line to it. */
  let isContinued = false
  let startedAt = 0
  /** A batch has arrived since the last send. */
  let isPaint = false
  let isOverSize = false

  /** Fits the board into the canvas, centred and with its aspect ratio kept. */
  function calcPotLocationParams({ pt, t, ts }: PaintPoint, { dev_width, dev_height }: PaintData): Touch {
    const { devwidth, devheight } = host.size()
    const scale = Math.min(devwidth / dev_width, devheight / dev_height)
    const sizeScale = t === pen ? penShare * scale : scale
    return {
      x: pt.x * scale + (devwidth - dev_width * scale) / 2,
      y: pt.y * scale + (devheight - dev_height * scale) / 2,
      w: pt.w * sizeScale,
      h: pt.h * sizeScale,
      d: 1,
      t,
      s: pt.s,
      ts: ts ?? 0,
    }
  }

  function adjustPenWidth(point: Touch): void {
    if (point.t !== pen) return
    const max = host.lineWidth()
    const clamp = (size: number) =>
      size < 0.2 * max ? Math.max(1, Math.round(0.2 * max)) : Math.min(size, max)
    Object.assign(point, { w: clamp(point.w), h: clamp(point.h) })
  }

  function renderPaintData(raw: PaintPoint, batch: PaintData): void {
    isOverSize = !workingAreaHitText(raw.pt, batch)
    if (isOverSize || (dataDic && dataDic.id !== raw.pt.id)) return
    const point = calcPotLocationParams(raw, batch)
    const last = dataDic?.last
    // Once a stroke erases beyond its first point, it goes on erasing.
    if (last?.t === eraser && last.s !== down && point.t === pen) point.t = eraser
    // A second down replaces the first.
    else if (last?.s === down && point.s === down) coords.pop()
    adjustPenWidth(point)

    if (last && point.s !== down) penMove(raw.pt.id, last, point)
    else if (point.s !== up) penDown(raw.pt.id, point)
  }

  const record = ({ x, y, w, h, d, t, s }: Touch) => coords.push({ x, y, w, h, d, t, s })

  /** Ends the stroke before, so that no message joins two strokes by a line or mixes pen and eraser. */
  function penDown(id: number, point: Touch): void {
    finish()
    dataDic = { id, last: point }
    startedAt = Date.now()
    record(point)
  }

  function penMove(id: number, last: Touch, point: Touch): void {
    const isFinal = point.s === up
    const isNewStroke =
      (point.t !== last.t && last.s !== down) || (last.ts > 0 && point.ts - last.ts > maxGap)
    if (isNewStroke) penDown(id, point)
    const from = isNewStroke ? point : last
    if (!isFinal && point.x === from.x && point.y === from.y) return

    if (point.t === pen) {
      host.drawLine(from, point)
      record(point)
    } else {
      for (const mark of [...marksBetween(from, { ...point, s: move }), point]) {
        host.eraseLine(mark)
        record(mark)
      }
    }
    dataDic = { id, last: point }
    if (isFinal) finish()
  }

  function unsent() {
    if (coords.at(-1)?.t === eraser) return { action: 'erase' as const, coords }
    // The first point may have been reported as an eraser's.
    const max = host.lineWidth()
    const capped = coords.map(point => ({ ...point, w: Math.min(point.w, max), h: Math.min(point.h, max) }))
    return { action: 'write' as const, coords: capped }
  }

  function send(): void {
    const stroke = unsent()
    const last = stroke.coords.at(-1)
    if (coords.length > (isContinued ? 1 : 0))
      host.sendCoords({ ...stroke, duration: Date.now() - startedAt })
    isContinued = last?.t === pen && last.s !== up && !isOverSize
    coords = last && isContinued ? [last] : []
    startedAt = Date.now()
  }

  function finish(): void {
    send()
    dataDic = undefined
    coords = []
    isContinued = false
  }

  return {
    unsent,
    finish,
    receive(batch: PaintData): void {
      isPaint = true
      for (const point of batch.frames.flat()) renderPaintData(point, batch)
    },
    /** Sends what a stroke has gained since the last call, so that the class sees it grow. */
    sendProgress(): void {
      if (isPaint && coords.length > 0) send()
      isPaint = false
    },
  }
}
