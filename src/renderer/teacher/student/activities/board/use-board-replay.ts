import {
  animateStroke,
  clearCanvas,
  loadCanvasPicture,
  paintCover,
  paintStroke,
} from '@/renderer/features/board/painter'
import type { BoardEntry } from '@/shared/records/student'
import { useStore } from '@/store'
import { onScopeDispose, watch, type Ref } from 'vue'

type Stroke = BoardEntry['lines'][number]

/** The strokes that `entry` adds to `painted`. Undefined if the board was cleared or saved in between. */
function addedStrokes(painted: BoardEntry, entry: BoardEntry): Stroke[] | undefined {
  const count = painted.lines.length
  const continues = entry.url === painted.url && entry.lines[count - 1] === painted.lines[count - 1]
  return continues ? entry.lines.slice(count) : undefined
}

/**
 * Keeps the canvas equal to a board's entry. It follows the entry and not the messages, so strokes that were
 * missed during a reconnect appear too.
 */
export function useBoardReplay(
  canvas: Readonly<Ref<HTMLCanvasElement | null>>,
  boardEntry: () => BoardEntry | undefined,
): void {
  const { state } = useStore()
  let painted: BoardEntry | undefined
  /** The saved picture that a repaint waits for, and the canvas it is meant for. */
  let awaited: { context: CanvasRenderingContext2D; url: string } | undefined
  /** Aborted by a repaint: stops the animations and a repaint that still waits for its picture. */
  let painting = new AbortController()
  onScopeDispose(() => painting.abort())
  /** Each paints the rest of an animated stroke. Called before an eraser stroke, or that would come too early. */
  let running: (() => void)[] = []

  /** The strokes are painted even if the picture fails to load, with those that were written in the meantime. */
  async function restore(context: CanvasRenderingContext2D, { url }: BoardEntry): Promise<void> {
    if (awaited?.context === context && awaited.url === url) return
    painting.abort()
    running = []
    const { signal } = (painting = new AbortController())
    painted = undefined
    awaited = url ? { context, url } : undefined
    const cover =
      url && (await loadCanvasPicture(url).catch((error: Error) => console.error('restore:', error.message)))
    if (signal.aborted) return
    awaited = undefined
    const entry = boardEntry()
    if (!entry) return
    clearCanvas(context)
    if (cover) paintCover(context, cover)
    for (const stroke of entry.lines) paintStroke(context, stroke)
    painted = entry
  }

  /** Only the newest live stroke is animated, so that a batch keeps its order. */
  function simulationDrawing(context: CanvasRenderingContext2D, strokes: Stroke[]): void {
    for (const stroke of strokes) {
      const isLive = stroke === strokes.at(-1) && stroke.dt === state.student.boardMsg?.dt
      if (stroke.action === 'erase') running.splice(0).forEach(finish => finish())
      if (!isLive) paintStroke(context, stroke)
      else running.push(animateStroke(context, stroke, painting.signal))
    }
  }

  watch([canvas, boardEntry], ([surface, entry]) => {
    const context = surface?.getContext('2d')
    if (!context || !entry) return
    const added = painted && addedStrokes(painted, entry)
    if (!added) return void restore(context, entry)
    simulationDrawing(context, added)
    painted = entry
  })
}
