import { useTimers } from '@/renderer/common/use-timers'
import { colorOf } from '@/renderer/features/board/colors'
import { clearCanvas, loadCanvasPicture, paintCover, paintStroke } from '@/renderer/features/board/painter'
import type { BoardRecord, BoardStroke } from '@/shared/records/board'
import { useStore } from '@/store'
import type { Ref } from 'vue'
import type { BoardInput, SizedStroke } from './board-input'

const replayDelay = 300

/** What the canvas shows, bottom to top. A board's cover and its stored strokes each join when they are due. */
interface Layers {
  cover?: HTMLImageElement
  stored: BoardStroke[]
  added: SizedStroke[]
  /** False while anything of the board is missing, also for good because its cover did not load. */
  isComplete: boolean
  /** Nothing more will join. */
  settled: Promise<unknown>
}

const blank = (): Layers => ({ stored: [], added: [], isComplete: true, settled: Promise.resolve() })

/** The board's canvas. It remembers what it shows, so that it can be repainted at any size. */
export function useBoardSurface(canvas: Readonly<Ref<HTMLCanvasElement | null>>) {
  const { state } = useStore()
  const { after } = useTimers()
  const inputs: BoardInput[] = []
  let layers = blank()

  const context = () => canvas.value!.getContext('2d')!
  const color = () => colorOf(state.fillStyle)

  function restore(): void {
    if (!canvas.value) return
    const target = context()
    clearCanvas(target)
    if (layers.cover) paintCover(target, layers.cover)
    const unsent = inputs.map(input => ({ ...input.unsent(), color: color() }))
    for (const stroke of [...layers.stored, ...layers.added, ...unsent]) paintStroke(target, stroke)
  }

  /** Shows a board, or nothing. */
  function show(record?: BoardRecord): void {
    const shown = (layers = blank())
    restore()
    if (!record?.cover && !record?.coords.length) return

    function join(part: Partial<Layers>): void {
      Object.assign(shown, part)
      if (shown === layers) restore()
    }
    const replay = new Promise<void>(done => after(replayDelay, () => done(join({ stored: record.coords }))))
    const cover = record.cover && loadCanvasPicture(record.cover).then(cover => join({ cover }))
    shown.isComplete = false
    shown.settled = Promise.all([replay, cover]).then(
      () => (shown.isComplete = true),
      error => console.error('The cover of the board did not load:', error),
    )
  }

  const finishStrokes = () => inputs.forEach(input => input.finish())

  function fitToWindow(): void {
    const { width, height } = canvas.value!
    if (width === innerWidth && height === innerHeight) return
    finishStrokes()
    Object.assign(canvas.value!, { width: innerWidth, height: innerHeight })
    restore()
  }

  return {
    context,
    color,
    show,
    fitToWindow,
    finishStrokes,
    size: () => ({ devwidth: canvas.value!.width, devheight: canvas.value!.height }),
    addInput: (input: BoardInput) => void inputs.push(input),
    /** Notes a stroke that an input has painted. */
    keep: (stroke: SizedStroke) => void layers.added.push(stroke),
    /** The strokes so noted since the board, or none, was shown. */
    added: () => [...layers.added],
    /** The canvas, if it shows all of the board. */
    completeCanvas: () => (layers.isComplete ? canvas.value : null),
    /** The canvas once the board has been restored, unless another is shown by then. */
    async settledCanvas() {
      const shown = layers
      await shown.settled
      return shown === layers ? canvas.value : null
    },
  }
}

export type BoardSurface = ReturnType<typeof useBoardSurface>
