/*
 * Carries requests from the assistant's pages to the add-in and to the assistant's own windows. On
 * macOS a request for the add-in is emitted on macAddinEvents; elsewhere it is dispatched as
 * sendAddinMsg, which the router writes to the pipe.
 */
import type { ToAddin } from '@/shared/addin-messages'
import { isMac } from '@/shared/platform'
import { lumo } from '../lumo'
import { macAddinEvents } from '../mac-addin/assistant-bridge'
import { aiAssistantWindow, assistantToolbarWindow } from '../windows/assistant-windows'
import { listen } from './answer'

const sendToAddin = (message: ToAddin) => lumo.store.dispatch('sendAddinMsg', message)

/** Channels of the lesson-prep assistant and its toolbar. */
export function answerAIAssistant(): void {
  listen('assistant-ready', () => aiAssistantWindow.ready())
  listen('close-ai-assistant', () => aiAssistantWindow.close())
  listen('assistant-change-layout', ({ layout }) => aiAssistantWindow.setLayout(layout))

  listen('enable-ai-assistant-toolbar', () => showButtons(true))
  // This does more than undo the enabling, which opens no window: the assistant's page is told as
  // well, and the toolbar is closed.
  listen('disable-ai-assistant-toolbar', () => {
    showButtons(false)
    aiAssistantWindow.sendWhenReady('assistant-shortcut-command', { action: 'disable' })
    assistantToolbarWindow.close()
  })

  listen('assistant-shortcut-command', ({ action }) => {
    if (!isMac()) return sendToAddin({ op: 'textsofselectedshapes', action })
    macAddinEvents.emit('assistant-shortcut-command', { action })
    // Reached only on macOS, since the other branch has returned after sending its message.
    aiAssistantWindow.open(assistantToolbarWindow.getPPTInfo())
  })
  listen('assistant-insert-text', ({ text }) => {
    if (!isMac()) sendToAddin({ op: 'inserttextbox', text })
    else macAddinEvents.emit('assistant-insert-text', { text })
  })
  listen('assistant-send-msg-to-toolbar', message =>
    assistantToolbarWindow.send('assistant-message', message),
  )
}

function showButtons(expand: boolean): void {
  lumo.AICourseShowReference = expand
  if (isMac()) macAddinEvents.emit(expand ? 'enable-ai-assistant-toolbar' : 'disable-ai-assistant-toolbar')
  else sendToAddin({ op: 'prepassistant_showbtns', expand })
}
