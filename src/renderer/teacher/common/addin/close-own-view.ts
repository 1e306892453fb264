import { bridge } from '@/renderer/common/bridge'
import { dispatchShared } from '@/renderer/common/dispatch-shared'
import { closeOwnViews } from '@/renderer/features/slides/presentation-source'
import { useStore } from '@/store'
import { nextTick } from 'vue'

/** The add-in's slide show takes the place of a document that the client shows itself. */
export async function closeOwnView(): Promise<void> {
  const { state, dispatch } = useStore()
  if (!state.visibleLesson && !state.pdfURL && !state.visibleWPS && !state.visibleCollection) return
  if (state.fullscreen) await dispatchShared('setFullscreen', false)
  closeOwnViews()
  dispatch('setVisibleLesson', false)
  await nextTick()
  bridge.send('fullscreen-unregister-esc')
}
