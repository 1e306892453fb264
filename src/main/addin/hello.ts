import type { FromAddin, ToAddin } from '@/shared/addin-messages'
import { lessonText, userText } from '@/shared/addin-records'
import { teaches } from '@/shared/constants'
import { serverIndexes } from '@/shared/service-constants'
import type { MasterStore, State } from '@/store/master'

/** The add-in's own hello with what the main process knows added. The main window's page sends a second reply. */
export function helloReply(hello: FromAddin<'helloexe'>, state: State): ToAddin<'helloexe'> {
  const { serverInfo, handle, user, sid, auth, lesson, role } = state
  return {
    ...hello,
    role: 'exe',
    configindex: serverInfo?.index ?? hello.configindex,
    indexesstr: serverIndexes,
    ...(handle && { hwndmain: handle, hwndexe: handle }),
    ...(user && { user: userText(user, sid) }),
    ...(auth && { token: auth }),
    ...(lesson?.lessonId && teaches(role) && { lessonid: lesson.lessonId, lesson: lessonText(lesson, auth) }),
  }
}

/** Adds the presentations that were open before the link came up. */
export function mergeOpenPresentations({ presinfos }: FromAddin<'helloexe'>, store: MasterStore): void {
  const { currPath, list } = store.state.allPresentation
  const known = new Set(list.map(({ path }) => path))
  const added = (presinfos ?? [])
    .filter(({ Path }) => !known.has(Path))
    .map(({ Name, Path, OpenAt }) => ({ name: Name, path: Path, openTime: OpenAt }))
  if (added.length > 0) store.dispatch('setAllPresentation', { currPath, list: [...list, ...added] })
}
