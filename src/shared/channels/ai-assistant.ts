import type { FromAddin } from '../addin-messages'
import type { AssistantLayout } from '../ai-constants'

/** The lesson-prep assistant beside the presentation, and the toolbar beside selected shapes. */
export interface Channels {
  sends: {
    /** The page listens; what has waited for it follows. */
    'assistant-ready': void
    'close-ai-assistant': void
    'assistant-change-layout': { layout: AssistantLayout }
    /** The buttons that the add-in shows beside selected shapes. */
    'enable-ai-assistant-toolbar': void
    'disable-ai-assistant-toolbar': void
    /** Asks for the text of the selected shapes, which the assistant's page gets on the channel of the same name. */
    'assistant-shortcut-command': { action: string }
    /** Puts a text box on the current slide. Windows: HTML with inline styles. macOS: JSON text of its elements. */
    'assistant-insert-text': { text: string }
    'assistant-send-msg-to-toolbar': AssistantMessage
  }
  notices: {
    /** The selected text, or with the action "disable" that the buttons were turned off. */
    'assistant-shortcut-command': Omit<FromAddin<'textsofselectedshapes'>, 'op'>
    'assistant-insert-completed': void
    'assistant-message': AssistantMessage
  }
}

/** "done": a reply has ended. */
interface AssistantMessage {
  op: 'done'
}
