/**
 * What is on the projector: one document, slide show or exercise at a time. Whatever takes a while to open asks with
 * `wantToShow` first, and takes the projector when it is ready.
 */
import { bridge } from '@/renderer/common/bridge'
import { dispatchShared } from '@/renderer/common/dispatch-shared'
import { useStore } from '@/store'
import { nextTick } from 'vue'
import { leaveShows } from './addin/messages'
import { cancelTryFullscreen } from './addin/try-fullscreen-timer'

/** What is still opening. */
let wanted: AbortController | undefined

/** The signal aborts once the teacher chooses, shows or starts something else. */
export function wantToShow(): AbortSignal {
  dropWanted()
  wanted = new AbortController()
  return wanted.signal
}

/** The teacher goes on with what is shown, or the document can't be opened. */
export function dropWanted(): void {
  wanted?.abort()
  wanted = undefined
  cancelTryFullscreen()
}

export const isOpening = (): boolean => wanted !== undefined

export async function leaveFullScreen(): Promise<void> {
  if (!useStore().state.fullscreen) return
  await bridge.invoke('teacher-lesson-exitscreen')
  await dispatchShared('setFullscreen', false)
}

type Presenter = 'addin' | 'collection' | 'exercise' | 'pdf' | 'wps'

let taking: Promise<void> | undefined

/** What the add-in reports of its show meanwhile has to wait. Undefined if the projector is not changing hands. */
export const whenTaken = () => taking

/**
 * Closes what is shown, and runs `show` in the same moment. A document comes with the `signal` of `wantToShow`, and nothing
 * happens once that has aborted. Without one, it has begun already, like PowerPoint's show, and can't be called off.
 */
export function takeProjector(next: Presenter, show: () => void, signal?: AbortSignal): Promise<void> {
  if (!signal) dropWanted()
  // One after the other: the next has to close all that the last has shown.
  const taken: Promise<void> = Promise.resolve(taking)
    .then(() => take(next, show, signal))
    .finally(() => {
      if (taking === taken) taking = undefined
    })
  return (taking = taken)
}

async function take(next: Presenter, show: () => void, signal?: AbortSignal): Promise<void> {
  if (signal?.aborted) return
  const { state } = useStore()
  if (next !== 'addin') leaveShows()
  // PowerPoint's show needs the window where it is, and the exercise goes on in full screen.
  if (next === 'addin' && state.fullscreen) await dispatchShared('setFullscreen', false)
  else if (next !== 'exercise') await leaveFullScreen()
  // The class hears of the end of a show before it hears of the next.
  await nextTick()
  if (signal?.aborted) return
  if (signal) wanted = undefined
  closeOthers(next)
  show()
}

function closeOthers(next?: Presenter): void {
  const { state, dispatch } = useStore()
  if (next !== 'pdf' && state.pdfURL) dispatch('setPdfURL', null)
  if (next !== 'wps' && state.visibleWPS) dispatch('setVisibleWPS', false)
  if (next !== 'exercise' && state.freeExercise) dispatch('setFreeExercise', null)
  if (next !== 'collection' && state.visibleCollection) {
    dispatch('setVisibleCollection', false)
    dispatch('setCollection', null)
  }
  dispatch('setVisibleLesson', next !== undefined && next !== 'addin')
}

/** The teacher closes the document. */
export function clearProjector(): void {
  const { dispatch } = useStore()
  closeOthers()
  dispatch('setPresentation', null)
  dispatch('setSlide', null)
}
