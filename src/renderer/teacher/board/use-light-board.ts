import { eraseAt, strokeLine } from '@/renderer/features/board/painter'
import { useStore } from '@/store'
import { useIntervalFn } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import type { WrittenStroke } from './board-input'
import { createLightBoard } from './light-board'
import type { BoardSurface } from './use-board-surface'

/** The class gets a stroke in pieces while it is written. The timer ends with the page. */
const initPaintSendEvent = (sendProgress: () => void) => useIntervalFn(sendProgress, 200)

/** Lets the light-sensing board write on the surface while the page is open. */
export function useLightBoard(surface: BoardSurface, sendCoords: (stroke: WrittenStroke) => void): void {
  const { state, subscribe } = useStore()
  const board = createLightBoard({
    size: surface.size,
    lineWidth: () => state.lineWidth,
    drawLine: (from, to) => strokeLine(surface.context(), surface.color(), to.w, [from, to]),
    eraseLine: mark => eraseAt(surface.context(), mark),
    sendCoords,
  })

  surface.addInput(board)
  initPaintSendEvent(board.sendProgress)
  // Not a watcher: it would miss the first of two batches in one tick.
  onScopeDispose(
    subscribe(({ type, payload }) => {
      if (type === 'setPaintData' && payload) board.receive(payload)
      // If it was unplugged in the middle of a stroke, that one's contact would keep all others out.
      if (type === 'setConnectPaint' && !payload?.length) board.finish()
    }),
  )
}
