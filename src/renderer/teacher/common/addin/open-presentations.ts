/** The files that are open in the presentation program, and the request to show the one that the teacher chose. */
import { dispatchShared } from '@/renderer/common/dispatch-shared'
import type { FromAddin } from '@/shared/addin-messages'
import { coursewareTitle } from '@/shared/courseware-file'
import type { OpenPresentations } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { tryFullscreen } from './messages'
import { cancelTryFullscreen, scheduleTryFullscreen } from './try-fullscreen-timer'

const retryDelay = 5000

/** A change that the main process has not echoed yet; the add-in's next message may come sooner. */
let pending: OpenPresentations | undefined

export const openPresentations = (): OpenPresentations => pending ?? useStore().state.allPresentation

/** The file of the last show, or the only one that is open. `currPath` is empty for files that were open before the client. */
export function pathOfShow(): string {
  const { allPresentation, presentation } = useStore().state
  const { list, currPath } = allPresentation
  const title = coursewareTitle(presentation?.title ?? '')
  const shown = list.find(({ name }) => coursewareTitle(name) === title)
  return shown?.path ?? (list.length === 1 ? list[0]!.path : currPath)
}

export function changeOpenPresentations(changes: Partial<OpenPresentations>): void {
  const { currPath, list } = { ...openPresentations(), ...changes }
  const changed = { currPath, list: [...list] }
  pending = changed
  void dispatchShared('setAllPresentation', changed).then(() => pending === changed && (pending = undefined))
}

export function presentationOpened({ path, name = '' }: FromAddin<'presentationopened'>): void {
  cancelTryFullscreen()
  const { currPath, list } = openPresentations()
  if (!path) {
    const last = list.at(-1)
    if (last?.from === 'exe' && Date.now() - last.openTime < retryDelay) tryFullscreen(last.path)
  } else if (path === currPath) {
    tryFullscreen(path)
    // A program that is still loading the file ignores the first request.
    scheduleTryFullscreen(path, retryDelay)
    changeOpenPresentations({
      list: list.map(file => (file.path === path ? { ...file, from: undefined } : file)),
    })
  } else {
    const added = list.some(file => file.path === path) ? [] : [{ name, path, openTime: Date.now() }]
    changeOpenPresentations({ currPath: path, list: [...list, ...added] })
  }
}

export function presentationClosed({ path }: FromAddin<'presentationclosed'>): void {
  const { currPath, list } = openPresentations()
  changeOpenPresentations({
    currPath: currPath === path ? '' : currPath,
    list: list.filter(file => file.path !== path),
  })
}
