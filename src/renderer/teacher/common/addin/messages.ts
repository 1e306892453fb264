/**
 * What the main window's pages tell the presentation add-in. On Windows it reads the messages of
 * `sendAddinMsg`; on macOS those of `sendMacAddinMsg` and, of the others, the ones about the slide show and
 * the chosen server. The main process drops them while no add-in is linked.
 */
import { session } from '@/renderer/common/session'
import type { Id } from '@/shared/records/id'
import type { LessonSocketMessage } from '@/shared/records/lesson'
import type { User } from '@/shared/records/user'
import { serverIndexes } from '@/shared/service-constants'
import { useStore } from '@/store'

/** Who is signed in, with the session that the add-in's own calls to the service need; null for nobody. */
export function updateUser(user: User | null = useStore().state.user): void {
  const { state, dispatch } = useStore()
  dispatch('sendAddinMsg', {
    op: 'updateuser',
    role: 'exe',
    ...(user && { user: JSON.stringify({ ...user, cookie: `sid=${state.sid}` }) }),
  })
}

export function updateUserForMac(user: User | null): void {
  useStore().dispatch('sendMacAddinMsg', { op: 'updateuser', ...(user && { user: JSON.stringify(user) }) })
}

/** The teacher has closed or minimised the sign-in that the add-in asked for. */
export function loginCanceled(): void {
  useStore().dispatch('sendAddinMsg', { op: 'logincanceled' })
}

/** Another edition of the service was chosen. */
export function switchConfigIndex(configindex: number): void {
  useStore().dispatch('sendAddinMsg', { op: 'switchconfigindex', configindex, indexesstr: serverIndexes })
}

export function updateLesson(lesson: { lessonId: Id; classroomId?: Id }): void {
  const { state, dispatch } = useStore()
  const token = session.Authorization || state.auth
  const { lessonId: id, classroomId = '' } = lesson
  dispatch('sendAddinMsg', {
    op: 'updatelesson',
    role: 'exe',
    lessonid: id,
    token,
    lesson: JSON.stringify({ id, token, classroomId }),
  })
}

/** Asks for the slide show of the presentation that is open. */
export function tryFullscreen(): void {
  const { state, dispatch } = useStore()
  const path = state.allPresentation.currPath
  if (path) dispatch('sendAddinMsg', { op: 'tryfullscreen', path })
}

const currentShow = () => {
  const { lesson } = useStore().state
  return { lessonid: lesson?.lessonId, presentation: lesson?.presentation }
}

export const next = () => useStore().dispatch('sendAddinMsg', { op: 'next', ...currentShow(), msgid: 1 })
export const prev = () => useStore().dispatch('sendAddinMsg', { op: 'prev', ...currentShow(), msgid: 2 })
/** Hands the phone's command on as it came. */
export const navtoslide = (message: LessonSocketMessage) => useStore().dispatch('sendAddinMsg', message)

export function endshow({ cleardataonly }: { cleardataonly?: boolean } = {}): void {
  const { state, dispatch } = useStore()
  if (state.visibleAddin) dispatch('sendAddinMsg', { op: 'endshow', ...currentShow(), cleardataonly })
}

/** Asks what the open presentation is called; the answer comes into `lessonTitleInfo`. */
export const prestitle = () => useStore().dispatch('sendAddinMsg', { op: 'prestitle' })
