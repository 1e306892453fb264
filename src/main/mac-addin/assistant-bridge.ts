/** Joins the lesson-preparation assistant to the add-in on macOS. On Windows the pipe does it. */
import type { FromMacAddin, ToAddin } from '@/shared/addin-messages'
import { sameId } from '@/shared/records/id'
import { EventEmitter } from 'node:events'
import { lumo } from '../lumo'
import { aiAssistantWindow, assistantToolbarWindow } from '../windows/assistant-windows'
import { sentXintiao } from './link'
import { powerPointScript } from './power-point-script'

const { macro } = powerPointScript

interface Events {
  'prepare-assistant-permission': [message: ToAddin<'prepassistantpermission'>]
  'assistant-shortcut-command': [command: { action?: string }]
  'assistant-insert-text': [content: { text?: string }]
  'disable-ai-assistant-toolbar': []
  'enable-ai-assistant-toolbar': []
}

/** What the assistant's channels ask of the add-in on macOS. */
export const macAddinEvents = new EventEmitter<Events>()

const pollInterval = 2000

export function startAssistantBridge(): void {
  void checkPowerPointState()
  macAddinEvents.on('prepare-assistant-permission', setPermission)
  macAddinEvents.on('assistant-shortcut-command', ({ action }) => {
    if (action) macro('TextsOfSelectedShapes', [action])
  })
  macAddinEvents.on('assistant-insert-text', ({ text }) => {
    if (text) macro('InsertTextbox', [text])
  })
  macAddinEvents.on('disable-ai-assistant-toolbar', () => showButtons(false))
  macAddinEvents.on('enable-ai-assistant-toolbar', () => showButtons(true))
}

/** The assistant closes when its presentation's window is minimised. A PowerPoint that shows a dialog answers late. */
async function checkPowerPointState(): Promise<void> {
  if (aiAssistantWindow.win || assistantToolbarWindow.win) {
    const powerPoint = await powerPointScript.getActivePowerPoint()
    if (powerPoint?.collapsed && !powerPoint.visible) closeWith(powerPoint.name)
    // Its heartbeat would tell of a crash up to half a minute later.
    if (!powerPoint) sentXintiao(true)
  }
  setTimeout(() => void checkPowerPointState(), pollInterval)
}

/** Closes the assistant's windows if they belong to a presentation of this name. */
function closeWith(name: string): void {
  assistantToolbarWindow.tryClose(name)
  aiAssistantWindow.tryClose(name)
}

export const onPresentationClosed = (path: string): void => closeWith(path.slice(path.lastIndexOf('/') + 1))

function showButtons(expand: boolean): void {
  lumo.AICourseShowReference = expand
  macro('PrepAssistant_ShowBtns', [expand])
}

const setPermission = ({ userid, permission, showbtns }: Omit<ToAddin<'prepassistantpermission'>, 'op'>) =>
  macro('PrepAssistantPermission', [String(userid), permission, showbtns])

export const assistantMessages = {
  prepassistantpermission({ userid }: FromMacAddin<'prepassistantpermission'>) {
    const { AIAgents, AICourseShowReference = true } = lumo
    if (!AIAgents) return
    const permission = sameId(userid, AIAgents.uid) && Boolean(AIAgents.agents?.length)
    setPermission({ userid, permission, showbtns: AICourseShowReference })
  },
}
