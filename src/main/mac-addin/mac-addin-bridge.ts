/** The link with the presentation add-in on macOS: it posts messages to us, and we call its macros by AppleScript. */
import type { FromMacAddin } from '@/shared/addin-messages'
import { AddinLink, lumo } from '../lumo'
import { addinPort } from '../platform/addin-port'
import { listenWhenFree } from '../platform/listen'
import { chineseToUnicode } from '../script-text'
import { startAssistantBridge } from './assistant-bridge'
import { createEndpoint } from './endpoint'
import { sayHello } from './hello'
import { receiveMacAddinMsg } from './inbound'
import { checkAddin } from './install'
import { isLinked, openLink, sentXintiao } from './link'
import { macAddinMsgForwarder } from './outbound'
import { documentsFolder } from './places'
import { powerPointScript } from './power-point-script'
import { toWindows } from './to-windows'

const { macro } = powerPointScript

export function startMacAddinBridge(): void {
  lumo.macAddin = {
    isLinked,
    resizePowerpoint: powerPointScript.resizePowerpoint,
    setPowerpointBounds: powerPointScript.setPowerpointBounds,
    parseSlides: path => macro('OneKeyRunParse_Slides', [path]),
    parseSlide: index => macro('OneKeyRunParse_Slide', [Number(index)]),
    clearParseCache: () => macro('OneKeyRunParse_ClearCache'),
    insertQuestions: questions =>
      macro('InsertAllQuestions', [String(Date.now()), chineseToUnicode(questions)]),
  }
  lumo.store.dispatch('setAddin', { localPath: documentsFolder(), next: null })
  macAddinMsgForwarder()

  const endpoint = createEndpoint({
    onRequest: openLink,
    onMessage: message => receiveMacAddinMsg(message as FromMacAddin),
  })
  endpoint.once('listening', () => {
    console.log('server listen')
    setTimeout(() => {
      for (const message of lumo.addinQueue.splice(0)) handleLaunchMessage(message)
      startAssistantBridge()
    }, 1000)
    setTimeout(() => void checkAddin(), 2000)
  })
  listenWhenFree(endpoint, { port: addinPort(), host: '127.0.0.1' })
}

/** What the add-in has passed on the command line that started the client. */
function handleLaunchMessage(message: FromMacAddin): void {
  const { op } = message
  if (op === 'helloexe') {
    openLink()
    setTimeout(sayHello, 1500)
    sentXintiao(true)
  } else if (op === 'login') {
    // The home page is still asking for a known teacher, and leads to the login page itself if the session is over.
    if (!lumo.store.state.user) toWindows({ op })
  } else if (op === 'newlesson' && !lumo.user?.id) {
    lumo.store.dispatch('setAddin', { next: message })
  } else if (op === 'newlesson' || op === 'settings' || op === 'aboutus') {
    toWindows(message)
  }
}

/** The client quits, which it may try several times. */
export function closeConnection(): void {
  if (lumo.addin === AddinLink.NONE) return
  lumo.addin = AddinLink.NONE
  macro('CloseConnection')
}
