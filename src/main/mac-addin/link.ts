/** The state of the link with the add-in on macOS, and its heartbeat. */
import { AddinStatusMap } from '@/shared/constants'
import { AddinLink, lumo } from '../lumo'
import { aiAssistantWindow, assistantToolbarWindow } from '../windows/assistant-windows'
import { powerPointScript } from './power-point-script'
import { toWindows } from './to-windows'
import { failUpload } from './upload-failure'

const heartbeatInterval = 30_000

/** Only this decides whether commands are sent: the store's `addinStatus` also tells the stages of a slide show. */
let addinStatus: 0 | 1 = AddinStatusMap.NO
let xintiaoTimer: NodeJS.Timeout | undefined
/** How often the add-in has been heard of. */
let signs = 0

export const isLinked = (): boolean => addinStatus !== AddinStatusMap.NO

/** The add-in has been heard of. */
export function openLink(): void {
  signs++
  if (lumo.addin === AddinLink.CLOSING) lumo.main.clearWaitCloseApp()
  lumo.addin = AddinLink.LINKED
  // A page lowers the store's when the last presentation that it knows has closed.
  if (isLinked() && lumo.store.state.addinStatus !== AddinStatusMap.NO) return
  addinStatus = AddinStatusMap.STARTING
  lumo.store.dispatch('setAddinStatus', AddinStatusMap.STARTING)
}

export function closeLink(): void {
  addinStatus = AddinStatusMap.NO
}

/** The add-in has said goodbye. A client in the background waits a while for it to come back. */
export function onCloseConnection(): void {
  closeLink()
  stopXintiao()
  failUpload()
  lumo.store.dispatch('setAllPresentation', { currPath: '', list: [] })
  lumo.addin = AddinLink.CLOSING
  lumo.main.waitCloseApp()
}

/** Calls the add-in in 30 seconds, or at once. Its answer arms the next call. */
export function sentXintiao(atOnce = false): void {
  stopXintiao()
  xintiaoTimer = setTimeout(() => void callAddin(), atOnce ? 0 : heartbeatInterval)
}

export const stopXintiao = (): void => clearTimeout(xintiaoTimer)

async function callAddin(): Promise<void> {
  if (!isLinked()) return
  const before = signs
  const isRunning = await powerPointScript.xintiao().catch((error: Error) => {
    // PowerPoint may be busy, for instance with a dialog.
    console.error('[Xintiao] exception:%s', error.message)
    sentXintiao() // no answer will arm the next call
    return true
  })
  if (isRunning || !isLinked()) return
  // PowerPoint has started since it was looked for.
  if (signs !== before) return sentXintiao()
  console.log('PowerPoint has ended without a message')
  onCloseConnection()
  aiAssistantWindow.close()
  assistantToolbarWindow.close()
  // Nobody else would end the show, and the lesson's window would stay on top of everything.
  const { addinStatus: stage } = lumo.store.state
  if (stage > AddinStatusMap.STARTING && stage < AddinStatusMap.QUIT) toWindows({ op: 'showfinished' })
}
