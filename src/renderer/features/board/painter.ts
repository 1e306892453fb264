/** Paints the blackboard's strokes, for the teacher and the students. Erasing clears: the page behind is white. */
import { sleep } from '@/renderer/common/common-utils'
import type { BoardStroke } from '@/shared/records/board'

type Context = CanvasRenderingContext2D

export interface Point {
  x: number
  y: number
}

/** A point with the size of the pen or the eraser. */
export interface Mark extends Point {
  w: number
  h: number
}

/** Strokes the path that `trace` adds, with round ends. */
export function strokePath(context: Context, color: string, width: number, trace: () => void): void {
  Object.assign(context, { strokeStyle: color, lineWidth: width, lineCap: 'round', lineJoin: 'round' })
  context.beginPath()
  trace()
  context.stroke()
}

/** Straight lines through the points. Points that coincide leave a dot. */
export function strokeLine(context: Context, color: string, width: number, points: readonly Point[]): void {
  const [first, ...rest] = points
  if (!first || rest.length === 0) return
  const isDot = rest.every(({ x, y }) => x === first.x && y === first.y)
  strokePath(context, color, width, () => {
    context.moveTo(first.x, first.y)
    // A canvas drops lines of no length.
    if (isDot) context.lineTo(first.x + 0.01, first.y)
    else for (const { x, y } of rest) context.lineTo(x, y)
  })
}

/** Clears the rectangle centred on the mark. */
export function eraseAt(context: Context, { x, y, w, h }: Mark): void {
  context.clearRect(x - w / 2, y - h / 2, w, h)
}

/**
 * The eraser's marks on its way to this one. Every device clears at a stroke's points only, so a quick move needs some
 * between those that were reported.
 */
export function marksBetween<M extends Mark>(from: Point, to: M): M[] {
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  const steps = Math.ceil(Math.hypot(dx, dy) / Math.max(4, Math.min(to.w, to.h) / 4))
  const markAt = (part: number) => ({ ...to, x: from.x + dx * part, y: from.y + dy * part })
  return Array.from({ length: steps - 1 }, (_, index) => markAt((index + 1) / steps))
}

export function clearCanvas(context: Context): void {
  context.clearRect(0, 0, context.canvas.width, context.canvas.height)
}

/** The stroke's points, scaled from the canvas that it was drawn on to this one. Sizes may come as text. */
function marksOn({ canvas }: Context, { coords, devwidth, devheight }: BoardStroke): Mark[] {
  const scaleX = devwidth ? canvas.width / devwidth : 1
  const scaleY = devheight ? canvas.height / devheight : 1
  return coords.map(({ x, y, w, h }) => ({
    x: x * scaleX,
    y: y * scaleY,
    w: (Number(w) || 1) * scaleX,
    h: (Number(h) || 1) * scaleY,
  }))
}

const inkOf = (stroke: BoardStroke) => stroke.color || '#000000'

/** Paints a whole stroke at once. Each segment has the width of its end; the first point only starts the stroke. */
export function paintStroke(context: Context, stroke: BoardStroke): void {
  const marks = marksOn(context, stroke)
  if (stroke.action === 'erase') return marks.slice(1).forEach(mark => eraseAt(context, mark))
  // One path for each run of equal widths.
  let start = 0
  for (let end = 1; end < marks.length; end++) {
    const { w } = marks[end]!
    if (marks[end + 1]?.w === w) continue
    strokeLine(context, inkOf(stroke), w, marks.slice(start, end + 1))
    start = end
  }
}

/**
 * Replays a pen stroke as it was written, one segment per frame; an eraser stroke is painted at once. Stops when
 * the signal is aborted, which the caller does when it clears or repaints the canvas. The returned function paints the
 * rest at once.
 */
export function animateStroke(context: Context, stroke: BoardStroke, signal: AbortSignal): () => void {
  if (stroke.action === 'erase') {
    paintStroke(context, stroke)
    return () => {}
  }
  const marks = marksOn(context, stroke)
  const [first] = marks
  if (first && marks.length === 1) {
    context.fillStyle = inkOf(stroke)
    context.fillRect(first.x, first.y, first.w, first.h)
  }
  let end = 1
  function paintSegment(): boolean {
    if (signal.aborted || end >= marks.length) return false
    strokeLine(context, inkOf(stroke), marks[end]!.w, marks.slice(end - 1, end + 1))
    return ++end < marks.length
  }
  const animate = () => void (paintSegment() && requestAnimationFrame(animate))
  animate()
  return () => {
    while (paintSegment());
  }
}

const retryDelays = [500, 1500, 3000]

/**
 * Loads a picture so that a canvas it is drawn on can still be exported. Tries again after a failure, because a board
 * without its cover looks as if the writing were lost.
 */
export async function loadCanvasPicture(url: string): Promise<HTMLImageElement> {
  for (let attempt = 0; ; attempt++) {
    const image = new Image()
    image.crossOrigin = 'anonymous'
    const isLoaded = new Promise<boolean>(done => {
      image.onload = () => done(true)
      image.onerror = () => done(false)
    })
    image.src = url
    if (await isLoaded) return image
    const delay = retryDelays[attempt]
    if (delay === undefined) throw new Error('图片加载失败')
    await sleep(delay)
  }
}

/** Draws a board's cover, stretched over the whole canvas. */
export function paintCover(context: Context, cover: CanvasImageSource): void {
  context.drawImage(cover, 0, 0, context.canvas.width, context.canvas.height)
}
