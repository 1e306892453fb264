/** The main window can be in another lesson than the one that the director has on air. Each keeps what is its own. */
import type { StoreMessage } from '@/shared/channels/store'
import { sameId, type Id } from '@/shared/records/id'
import type { MutationType, StorePage } from '@/store/master'
import { lumo } from './lumo'

/** The lesson on air, which may not have told its id. */
let onAir: { lessonId?: Id } | undefined

/** What the main window shares when it enters or leaves another lesson. */
const ofMainWindow = new Set<string>(['setAuth', 'reset', 'resetEndLesson'] satisfies MutationType[])

/** What both lessons have of their own if the main window is in another one. */
const ofEachLesson = new Set<string>([
  'setMeeting',
  'changeMeeting',
  'toggleMeetingDevice',
  'setUser',
  'setRole',
] satisfies MutationType[])

function hasOtherLesson(): boolean {
  const { lesson } = lumo.store.state
  return onAir !== undefined && lesson !== null && !sameId(lesson.lessonId, onAir.lessonId)
}

const isOfOneLesson = (type: string) => ofEachLesson.has(type) && hasOtherLesson()

/** Until the returned function is called. */
export function putOnAir(lessonId?: Id): () => void {
  onAir = { lessonId }
  let wasOther = hasOtherLesson()
  // A screen that is shared on air doesn't count in a lesson that the main window enters meanwhile.
  const stop = lumo.store.subscribe(() => {
    const hasEntered = !wasOther && hasOtherLesson()
    wasOther = hasOtherLesson()
    if (hasEntered) lumo.store.dispatch('changeMeeting', { otherscreen: false })
  })
  return () => {
    onAir = undefined
    stop()
    // The director's page has put the lesson into the store, where it would count as running, and hold back updates.
    if (sameId(lumo.store.state.lesson?.lessonId, lessonId)) lumo.store.dispatch('reset')
  }
}

/** A page of the director's. It stays in the lesson on air, with that one's token and meeting. */
export const directorPage = (page: StorePage): StorePage => ({
  id: page.id,
  once: (event, listener) => page.once(event, listener),
  send(channel, notice) {
    const isHeld = onAir && 'type' in notice && (ofMainWindow.has(notice.type) || isOfOneLesson(notice.type))
    if (!isHeld) page.send(channel, notice)
  },
})

/** A page of the director's has dispatched something that all processes share. */
export function forwardFromDirector(page: StorePage, message: StoreMessage): void {
  if (isOfOneLesson(message.type)) page.send('store', message)
  else lumo.store.forward(message)
}
