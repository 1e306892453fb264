import { dispatchShared } from '@/renderer/common/dispatch-shared'
import { closeOwnViews, dropWanted } from '@/renderer/features/slides/presentation-source'
import { useStore } from '@/store'
import { nextTick } from 'vue'
import { tryFullscreen } from './messages'

let closing: Promise<void> | undefined
/** PowerPoint needs less to show an open file. A later show is another one, which the teacher has started. */
const longestReturn = 10_000
let returnsUntil = 0

/** The show comes back that something else has interrupted. What the teacher has chosen since still takes its place. */
export function returnToShow(path: string): void {
  returnsUntil = Date.now() + longestReturn
  tryFullscreen(path)
}

/** The add-in's slide show takes the place of a document that the client shows itself. */
export const closeOwnView = (): Promise<void> => (closing = close().finally(() => (closing = undefined)))

/** What the add-in reports of its show meanwhile has to wait. Undefined if nothing is closing. */
export const ownViewClosed = () => closing

async function close(): Promise<void> {
  if (Date.now() > returnsUntil) dropWanted()
  returnsUntil = 0
  const { state, dispatch } = useStore()
  if (!state.visibleLesson && !state.pdfURL && !state.visibleWPS && !state.visibleCollection) return
  if (state.fullscreen) await dispatchShared('setFullscreen', false)
  closeOwnViews()
  dispatch('setVisibleLesson', false)
  // The class hears of the end of its show before it hears of the next.
  await nextTick()
}
