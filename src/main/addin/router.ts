/** Joins the add-in's pipe to the store: `sendAddinMsg` goes out on it, and what comes in becomes `setAddinMsg`. */
import type { FromAddin } from '@/shared/addin-messages'
import { AddinStatusMap } from '@/shared/constants'
import { app } from '@/shell'
import { storeSession } from '../cookies'
import { AddinLink, lumo } from '../lumo'
import { pipePath } from '../platform/pipe'
import { registerGlobalEvent } from './global-events'
import { helloReply, mergeOpenPresentations } from './hello'
import { PipeServer } from './pipe-server'

/** How long messages are held back while the main window's page is loading. */
const startDelay = 1500
/** These are committed again if the page becomes ready only after that. */
const replayedOps = new Set(['helloexe', 'login', 'lumostarttime'])
// prettier-ignore
const aiOps = new Set<FromAddin['op']>([
  'onekeysetquestions', 'onekeychangequestion', 'onekeyprogress', 'onekeyrerun', 'closeonekeywnd',
  'prepassistantpermission', 'textsofselectedshapes', 'prepassistantwnd', 'closeprepassistantwnd',
  'prepassistantbtns', 'allscreensbounds', 'inserttextbox',
])

export function initNamedPipeServer(): void {
  if (lumo.signal || lumo.willQuitApp) return
  const server = new PipeServer(pipePath(app.getPath('userData')))
  server.initServer()
  registerAddin(server)
  registerGlobalEvent(server)
  lumo.signal = server
}

export function closeNamedPipeServer(): void {
  lumo.signal?.closeServer()
  lumo.signal = null
}

export function registerAddin(server: PipeServer): void {
  const { store, main } = lumo

  const unsubscribe = store.subscribe(({ type, payload }) => {
    if (type !== 'sendAddinMsg' || !payload) return
    try {
      server.send(JSON.stringify(payload))
    } catch (error) {
      console.error('[mutation sendAddinMsg] exception:%s', error)
    }
  })
  /** A client in the background waits a while for the add-in to come back. */
  function onAddinGone(): void {
    lumo.addin = AddinLink.CLOSING
    main.waitCloseApp()
  }
  server.on('disconnected', () => {
    // Without a goodbye, the presentation program has crashed.
    if (lumo.addin === AddinLink.LINKED) onAddinGone()
    store.dispatch('setAddinStatus', AddinStatusMap.NO)
    // A show whose beginning it reported has gone with it.
    store.dispatch('setAddinMsg', null)
    // The next hello names the open files again.
    store.dispatch('setAllPresentation', { currPath: '', list: [] })
  })
  server.once('closed', () => {
    unsubscribe()
    store.dispatch('resetAddin')
  })

  server.on('addinmsg', message => {
    const delay = lumo.isReady ? 0 : startDelay
    if (message.op === 'xintiao') server.send(JSON.stringify(message))
    else if (message.op === 'helloexe') void answerHello(message, delay)
    else if (delay) setTimeout(() => pass(message), delay)
    else pass(message)

    // An add-in that has started the client may speak before windows can be made.
    if (message.op === 'login' && delay) void app.whenReady().then(() => main.show())
    if (message.op === 'closeconnection') onAddinGone()
    if (lumo.addin === AddinLink.NONE) lumo.addin = AddinLink.LINKED
    if (message.op !== 'xintiao') console.log('addinmsg:', message.op.slice(0, 40))
  })

  async function answerHello(hello: FromAddin<'helloexe'>, delay: number): Promise<void> {
    if (lumo.addin === AddinLink.CLOSING) {
      lumo.addin = AddinLink.LINKED
      main.clearWaitCloseApp()
    }
    let message = hello
    try {
      // Cookies and stored credentials can be read only then.
      await app.whenReady()
      if (store.state.user)
        await storeSession().catch(error => console.error('[cookies] exception:%s', error))
      message = helloReply(hello, store.state)
      server.send(JSON.stringify(message))
      mergeOpenPresentations(hello, store)
    } catch (error) {
      console.error('[helloexe] exception:%s', error)
    }
    setTimeout(() => pass(message), delay)
  }

  /**
   * The link's own state changes here and not in the page, whose dispatch would come back too late for the next
   * message of the same chunk.
   */
  function pass(message: FromAddin): void {
    if (lumo.signal !== server) return
    if (message.op === 'closeconnection') {
      store.dispatch('setAddinStatus', AddinStatusMap.NO)
      store.dispatch('setAllPresentation', { currPath: '', list: [] })
    } else if (server.isConnected && store.state.addinStatus === AddinStatusMap.NO) {
      store.dispatch('setAddinStatus', AddinStatusMap.STARTING)
    }
    if (message.op === 'login') main.show()
    store.dispatch('setAddinMsg', message)
    if (!lumo.isReady && replayedOps.has(message.op)) lumo.addinMsgQueue.push(message)
    if (aiOps.has(message.op)) server.emit('ai-addin-msg', message)
  }
}
