/**
 * Messages from the main window's pages to the presentation add-in. On Windows it reads those of
 * `sendAddinMsg`; on macOS those of `sendMacAddinMsg`, plus the slide show and server messages. The main
 * process drops them while no add-in is connected.
 */
import { session } from '@/renderer/common/session'
import type { IncomingMessage } from '@/shared/lesson-messages'
import type { Id } from '@/shared/records/id'
import type { User } from '@/shared/records/user'
import { serverIndexes } from '@/shared/service-constants'
import { useStore } from '@/store'

/**
 * Sends the signed-in user, with the session that the add-in needs for its own requests; null if signed out.
 */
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

/** Starts the slide show of the open presentation. */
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
/** Forwards the phone's command unchanged. */
export const navtoslide = (message: IncomingMessage<'navtoslide'>) =>
  useStore().dispatch('sendAddinMsg', message)

export function endshow({ cleardataonly }: { cleardataonly?: boolean } = {}): void {
  const { state, dispatch } = useStore()
  if (state.visibleAddin) dispatch('sendAddinMsg', { op: 'endshow', ...currentShow(), cleardataonly })
}

/** Requests the open presentation's title; the reply is stored in `lessonTitleInfo`. */
export const prestitle = () => useStore().dispatch('sendAddinMsg', { op: 'prestitle' })
