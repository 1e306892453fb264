import type { FromAddin, FromMacAddin, ToAddin } from '@/shared/addin-messages'
import { isMac } from '@/shared/platform'
import type { Id } from '@/shared/records/id'
import { lumo } from '../lumo'
import { macAddinEvents } from '../mac-addin/assistant-bridge'
import { aiAssistantWindow, assistantToolbarWindow } from '../windows/assistant-windows'
import type { AddinHandlers } from './global-events'

/** The add-in shows the assistant's buttons only to a teacher who has an agent. */
export function sendAssistantPermission(userid: Id | undefined, permission: boolean): void {
  const message: ToAddin = {
    op: 'prepassistantpermission',
    userid,
    permission,
    showbtns: Boolean(lumo.AICourseShowReference),
  }
  if (isMac()) macAddinEvents.emit('prepare-assistant-permission', message)
  else lumo.store.dispatch('sendAddinMsg', message)
}

/** Undefined if several are open and none is known to be the current one. */
function editedPresentation(): { prespath: string; presname: string } | undefined {
  const { currPath, list } = lumo.store.state.allPresentation
  const edited = list.find(({ path }) => path === currPath) ?? (list.length === 1 ? list[0] : undefined)
  return edited && { prespath: edited.path, presname: edited.name }
}

/** The messages that open, fill and close the assistant's windows, on both systems. */
export const assistantWindowMessages = {
  prepassistantwnd: ({ op: _op, ...presentation }: FromAddin<'prepassistantwnd'>) =>
    aiAssistantWindow.open(presentation),

  prepassistantbtns(message: FromAddin<'prepassistantbtns'> | FromMacAddin<'prepassistantbtns'>) {
    if (!lumo.AICourseShowReference) return
    if (message.action === 'show') assistantToolbarWindow.showBeside(message)
    else if (message.action === 'hide') assistantToolbarWindow.hide()
  },

  textsofselectedshapes({ action, texts }: FromAddin<'textsofselectedshapes'>) {
    aiAssistantWindow.sendWhenReady('assistant-shortcut-command', { action, texts })
    if (aiAssistantWindow.win) aiAssistantWindow.show()
    else aiAssistantWindow.open(editedPresentation())
    assistantToolbarWindow.hide()
  },

  inserttextbox({ completed }: FromAddin<'inserttextbox'>) {
    if (completed) aiAssistantWindow.sendWhenReady('assistant-insert-completed')
  },
}

/** The add-in's messages for the lesson-prep assistant on Windows. */
export const assistantMessages: AddinHandlers = {
  ...assistantWindowMessages,

  /** The add-in asks whether it may show the assistant's buttons. */
  prepassistantpermission({ userid }) {
    if (!lumo.AIAgents) return
    const { uid, agents } = lumo.AIAgents
    sendAssistantPermission(userid, String(userid) === String(uid) && agents.length > 0)
  },
  closeprepassistantwnd: ({ hwnd }) => hwnd && aiAssistantWindow.close(),
  allscreensbounds: ({ screens }) => screens && aiAssistantWindow.setWin32Screens(screens),
}
