/** The files that are open in the presentation program, and the request to show the one that the teacher chose. */
import { bridge } from '@/renderer/common/bridge'
import { dispatchShared } from '@/renderer/common/dispatch-shared'
import type { FromAddin } from '@/shared/addin-messages'
import { AddinStatusMap } from '@/shared/constants'
import { coursewareTitle } from '@/shared/courseware-file'
import type { OpenPresentationsChange } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { tryFullscreen } from './messages'
import { cancelTryFullscreen, isStillWanted, scheduleTryFullscreen } from './try-fullscreen-timer'

const retryDelay = 5000

/** The add-in's next message may come before a change is back from the main process, so its handler waits for this. */
let lastChange = Promise.resolve()

export const whenChanged = (): Promise<void> => lastChange

export const changeOpenPresentations = (change: OpenPresentationsChange): Promise<void> =>
  (lastChange = dispatchShared('changeOpenPresentations', change))

/** The file of the last show, or the only one that is open. `currPath` is empty for files that were open before the client. */
export function pathOfShow(): string {
  const { allPresentation, presentation } = useStore().state
  const { list, currPath } = allPresentation
  const title = coursewareTitle(presentation?.title ?? '')
  const shown = list.find(({ name }) => coursewareTitle(name) === title)
  return shown?.path ?? (list.length === 1 ? list[0]!.path : currPath)
}

/** Whatever the main window shows: PowerPoint tells it only once. */
export function noteOpened(path: string, name = ''): void {
  const { list } = useStore().state.allPresentation
  const known = list.find(file => file.path === path) ?? { name, path, openTime: Date.now() }
  void changeOpenPresentations({ currPath: path, opened: { ...known, from: undefined } })
}

export async function noteClosed({ path }: { path: string }): Promise<void> {
  await changeOpenPresentations({ closed: path })
  const { state, dispatch } = useStore()
  const isLast = state.allPresentation.list.length === 0
  if (isLast && bridge.platform === 'darwin') dispatch('setAddinStatus', AddinStatusMap.NO)
}

export async function presentationOpened({ path, name }: FromAddin<'presentationopened'>): Promise<void> {
  await whenChanged()
  const { currPath, list } = useStore().state.allPresentation
  if (!path) {
    cancelTryFullscreen()
    const last = list.at(-1)
    if (last?.from === 'exe' && isStillWanted(last.path) && Date.now() - last.openTime < retryDelay)
      tryFullscreen(last.path)
    return
  }
  if (isStillWanted(path) ?? path === currPath) {
    tryFullscreen(path)
    // A program that is still loading the file ignores the first request.
    scheduleTryFullscreen(path, retryDelay)
  }
  noteOpened(path, name)
}
