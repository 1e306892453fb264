import { dispatchShared } from '@/renderer/common/dispatch-shared'
import { closeOwnViews } from '@/renderer/features/slides/presentation-source'
import { useStore } from '@/store'
import { nextTick } from 'vue'

let closing: Promise<void> | undefined

/** The add-in's slide show takes the place of a document that the client shows itself. */
export const closeOwnView = (): Promise<void> => (closing = close().finally(() => (closing = undefined)))

/** What the add-in reports of its show meanwhile has to wait. Undefined if nothing is closing. */
export const ownViewClosed = () => closing

async function close(): Promise<void> {
  const { state, dispatch } = useStore()
  if (!state.visibleLesson && !state.pdfURL && !state.visibleWPS && !state.visibleCollection) return
  if (state.fullscreen) await dispatchShared('setFullscreen', false)
  closeOwnViews()
  dispatch('setVisibleLesson', false)
  // The class hears of the end of its show before it hears of the next.
  await nextTick()
}
