/** What becomes of each message of the add-in on macOS. */
import type { FromMacAddin } from '@/shared/addin-messages'
import { AddinStatusMap } from '@/shared/constants'
import { setTimeout as sleep } from 'node:timers/promises'
import { assistantWindowMessages } from '../addin/assistant-messages'
import { authoringMessages, closeProblemSetting } from '../authoring'
import { lumo } from '../lumo'
import { assistantMessages, onPresentationClosed } from './assistant-bridge'
import { uploadMessages } from './libs-upload'
import { closeLink, onCloseConnection, sentXintiao } from './link'
import { documentsFolder } from './places'
import { powerPointScript } from './power-point-script'
import { questionMessages } from './question-messages'
import { slideMessages } from './slides'
import { toWindows } from './to-windows'

type Handlers = { [Op in FromMacAddin['op']]?: (message: FromMacAddin<Op>) => unknown }

/** Handled by the windows alone. */
// prettier-ignore
const forWindows = new Set<FromMacAddin['op']>([
  'login', 'relogin', 'logoff', 'switchconfigindex', 'newlesson', 'showpresentation', 'endlesson',
  'blackpage', 'delete', 'showpresfailed', 'settings', 'feedback', 'aboutus', 'announcement', 'webpaper',
  'showfinished',
])

/**
 * Later entries replace earlier ones of the same name, so the methods below win over the spread
 * ones. `uploadconfirm` therefore calls the authoring handler itself.
 */
const handlers: Handlers = {
  ...authoringMessages,
  ...assistantWindowMessages,
  ...assistantMessages,
  ...questionMessages,
  ...uploadMessages,
  ...slideMessages,

  // `wait` delays only the hello to the windows, in milliseconds; `sentXintiao` is called at once.
  helloexe({ wait = 0 }) {
    setTimeout(() => toWindows({ op: 'hello' }), wait)
    sentXintiao()
  },
  xintiao: () => sentXintiao(),
  closeconnection: onCloseConnection,
  log: ({ data }) => console.log('addin log: ', String(data).slice(0, 2000)),

  presinfos({ presinfos = [] }) {
    // The action carries the path and the list together, so the current path is read first and
    // handed back unchanged.
    const { currPath } = lumo.store.state.allPresentation
    const list = presinfos.map(({ Name, Path, OpenAt }) => ({
      path: Path,
      name: Name,
      openTime: OpenAt * 1000,
    }))
    lumo.store.dispatch('setAllPresentation', { currPath, list })
  },
  presentationopened(message) {
    toWindows(message)
    sentXintiao(true)
  },
  presentationclosed(message) {
    toWindows(message)
    closeProblemSetting()
    // Only an exact 0 closes the link; a message without the count leaves it open. The endpoint
    // has already turned a "0" sent as text into a number.
    if (message.presremain === 0) closeLink()
    onPresentationClosed(message.path)
  },
  beginslideshow(message) {
    closeProblemSetting()
    toWindows(message)
    powerPointScript.macro('ShowPresAsync', [documentsFolder()])
  },
  uploadconfirm(message) {
    authoringMessages.uploadconfirm(message)
    const { clientVersion = '16.0' } = message
    toWindows({ op: 'addinreport', client: 'ppt', button: 'upload', clientVersion })
  },
}

export function receiveMacAddinMsg(message: FromMacAddin): void {
  const { op } = message
  if (op !== 'xintiao') console.log('mac addin data:', op.slice(0, 40))
  // This set is looked at first, so an op in it never reaches a handler.
  if (forWindows.has(op)) return toWindows(message)
  // Own keys only: an op such as "toString" would otherwise find an inherited function and call
  // it.
  if (!Object.hasOwn(handlers, op)) return
  // An async handler's failure is logged here too.
  void (async () => (handlers[op] as (message: FromMacAddin) => unknown)(message))().catch((error: unknown) =>
    console.error(`${op} error:`, error),
  )
}

/**
 * The add-in reports a show as it begins, and the client may not have run then. Call this once the add-in knows the lesson:
 * it reports a show that began before that by itself, a moment later.
 */
export async function joinShow(): Promise<void> {
  await sleep(2000)
  // Read after the pause, so a lesson that ended or a status that changed in the meantime is taken
  // into account.
  const { lesson, addinStatus } = lumo.store.state
  if (!lesson || addinStatus !== AddinStatusMap.STARTING) return
  // Goes through the normal entrance, so a show found this way takes the same steps in the same
  // order as one that the add-in reports.
  if (await powerPointScript.hasSlideShow()) receiveMacAddinMsg({ op: 'beginslideshow' })
}
