import { lumo } from '../lumo'
import {
  closeCompanion,
  foldCompanion,
  instructionWindow,
  lectureAssistantWindow,
} from '../windows/companion-windows'
import { keepSecondClick } from '../windows/mouse-through'
import { listen } from './answer'

/** Channels for the lecture companion and the instruction window. */
export function answerCompanion(): void {
  listen('open-lecture-assistant', (options = { fold: false }) => {
    lectureAssistantWindow.show(options)
    if (instructionWindow.isOpenOn('instruction-task')) instructionWindow.destroy()
    // It is as high as the companion, so a folded one has no room beside it.
    else if (lumo.visibleInstruction && options.fold === false) instructionWindow.show()
  })
  listen('lecture-assistant-ready', () => lectureAssistantWindow.ready())
  listen('fold-lecture-assistant', foldCompanion)
  listen('close-lecture-assistant', closeCompanion)

  listen('toggle-assistant-instruction', () => {
    if (instructionWindow.win) closeInstruction()
    else instructionWindow.show()
  })
  listen('close-assistant-instruction', closeInstruction)
  listen('assistant-instruction-ready', () => {
    instructionWindow.ready()
    if (lectureAssistantWindow.win) {
      lectureAssistantWindow.sendWhenReady('message-from-process', { op: 'GetCurrentAgent' })
    }
  })
  listen('open-instruction-task', () => {
    lumo.visibleInstruction = false
    instructionWindow.show({ router: 'instruction-task' })
    lectureAssistantWindow.setMinimize()
  })

  listen('send-msg-to-lecture-assistant', message => {
    const { win } = lectureAssistantWindow
    if (!message.op || !win) return
    // The list of commands was clicked, and what follows is typed here.
    if (message.op === 'UseCommand') win.focus()
    lectureAssistantWindow.sendWhenReady('message-from-process', message)
  })
  listen('send-msg-to-assistant-instruction', message => {
    if (message.op && instructionWindow.win) instructionWindow.sendWhenReady('message-from-process', message)
  })
}

function closeInstruction(): void {
  // At once, because it may be opened again right after.
  instructionWindow.destroy()
  keepSecondClick()
  lumo.visibleInstruction = false
}
