/**
 * Messages from the main window's pages to the presentation add-in. On Windows it reads those of
 * `sendAddinMsg`; on macOS those of `sendMacAddinMsg`, plus the slide show and server messages. The main
 * process drops them while no add-in is connected.
 */
import { bridge } from '@/renderer/common/bridge'
import { session } from '@/renderer/common/session'
import { lessonText, userText } from '@/shared/addin-records'
import { AddinStatusMap } from '@/shared/constants'
import type { IncomingMessage } from '@/shared/lesson-messages'
import { sameId, type Id } from '@/shared/records/id'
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
    ...(user && { user: userText(user, state.sid) }),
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

const currentToken = () => session.Authorization || useStore().state.auth

/** What the add-in should know of the settings and the lesson. */
function helloFields(lessonId: Id | undefined) {
  const { serverInfo, user, normalSet, lesson } = useStore().state
  return {
    configindex: serverInfo.index ?? 0,
    indexesstr: serverIndexes,
    ...(user && { lang: normalSet.lang === 'en' ? ('en-US' as const) : ('zh-CN' as const) }),
    ...(lessonId && { lesson: lessonText({ lessonId, classroomId: lesson?.classroomId }, currentToken()) }),
    slidenavinterval: normalSet.SlideNavInterval,
    slidewforexport: normalSet.SlideWForExport,
    shareddesktop: Boolean(normalSet.shareddesktop),
  }
}

/** The page's reply to the add-in's hello, which follows that of the main process. */
export function helloexeInit(lessonId: Id | undefined): void {
  const { state, dispatch } = useStore()
  const { handle, user, sid } = state
  const token = currentToken()
  dispatch('sendAddinMsg', {
    op: 'helloexe',
    role: 'exe',
    hwndmain: handle,
    hwndexe: handle,
    ...helloFields(lessonId),
    ...(user && { user: userText(user, sid) }),
    ...(lessonId && { lessonid: lessonId }),
    ...(token && { token }),
  })
}

/** The same for macOS, where the add-in gets no session. */
export function replyHello(lessonId: Id | undefined): void {
  const { state, dispatch } = useStore()
  const { user } = state
  dispatch('sendMacAddinMsg', {
    op: 'hello',
    role: 'desktop',
    ...helloFields(lessonId),
    ...(user && { user: JSON.stringify(user) }),
  })
}

/** A program in the background may not raise its own window on Windows, so the add-in does it. */
export function settopwnd(hwnd = useStore().state.handle): void {
  useStore().dispatch('sendAddinMsg', { op: 'settopwnd', hwnd })
}

/** For a question that PowerPoint would otherwise cover. */
export function comeToFront(): void {
  bridge.send('show-main-window')
  setTimeout(() => settopwnd(), 120)
}

export function showWinTop(): void {
  settopwnd()
  bridge.send('set-always-top', { alwaysOnTop: true })
}

/** Gives the keyboard to the slide show, or takes it away. The add-in answers when that is done. */
export function activate(active = true): void {
  const { dispatch } = useStore()
  dispatch('sendAddinMsg', { op: 'activate', active })
  dispatch('setActivated', true)
}

export function updateLesson(lesson: { lessonId: Id; classroomId?: Id }): void {
  const { dispatch } = useStore()
  const token = currentToken()
  dispatch('sendAddinMsg', {
    op: 'updatelesson',
    role: 'exe',
    lessonid: lesson.lessonId,
    token,
    lesson: lessonText(lesson, token),
  })
}

/** Starts the slide show of the open presentation. */
export function tryFullscreen(path = useStore().state.allPresentation.currPath): void {
  const { dispatch } = useStore()
  if (!path) return
  if (bridge.platform === 'darwin') dispatch('sendMacAddinMsg', { op: 'tryfullscreen', path })
  else dispatch('sendAddinMsg', { op: 'tryfullscreen', path })
}

export const currentShow = () => {
  const { lesson, presentation } = useStore().state
  return { lessonid: lesson?.lessonId, presentation: presentation?.id }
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

/** Makes room for something else. The current show ends last, or the one below would be shown again. */
export function endAllShows(): void {
  const { state, dispatch } = useStore()
  // After a restart, only the lesson knows of those below.
  for (const show of Object.values(state.lesson?.shows ?? {})) {
    if (!show || (state.visibleAddin && sameId(show.presentation, state.presentation?.id))) continue
    dispatch('sendAddinMsg', { op: 'endshow', lessonid: show.lessonid, presentation: show.presentation })
  }
  endshow()
}

/**
 * A document of our own takes the place of PowerPoint's shows. The page does not wait for their end, because PowerPoint
 * may first ask whether to keep the ink, behind our window.
 */
export function leaveShows(): void {
  const { state, dispatch } = useStore()
  if (!state.visibleAddin) return endAllShows()
  // First, because with this status the add-in's report of the end does not minimize the window.
  dispatch('setAddinStatus', AddinStatusMap.QUIT)
  endAllShows()
  dispatch('setVisibleAddin', false)
  const isMac = bridge.platform === 'darwin'
  bridge.send(isMac ? 'mac-show-finished' : 'teacher-quit-lesson', { minimize: false })
}

/** What PowerPoint still reports of its shows is not for the class: they have not ended yet, or one even begins late. */
export function hasLeftShows(): boolean {
  const { state } = useStore()
  return state.visibleLesson && !state.visibleAddin
}

/** Requests the open presentation's title; the reply is stored in `lessonTitleInfo`. */
export const prestitle = () => useStore().dispatch('sendAddinMsg', { op: 'prestitle' })
