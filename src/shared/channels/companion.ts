import type { ProcessMessage } from '../process-messages'

/** The lecture companion's window and the instruction window beside it. */
export interface Channels {
  sends: {
    /** Opens the companion, or folds or unfolds it. Without options it is unfolded. */
    'open-lecture-assistant': CompanionOptions | undefined
    'lecture-assistant-ready': void
    /** The companion works on, but only the float layer shows it. */
    'fold-lecture-assistant': void
    'close-lecture-assistant': void
    /** Opens or closes the list of commands beside the companion. */
    'toggle-assistant-instruction': void
    'close-assistant-instruction': void
    'assistant-instruction-ready': void
    /** Opens the list of study tasks and folds the companion. */
    'open-instruction-task': { router: 'instruction-task' }
    /** Both are dropped while their window is closed, and wait while its page is loading. */
    'send-msg-to-lecture-assistant': ProcessMessage<'lecture-assistant'>
    'send-msg-to-assistant-instruction': ProcessMessage<'instruction'>
  }
  notices: {
    'assistant-toggle-fold': { fold: boolean }
    /** The commands or the study tasks are open. */
    'assistant-instruction-open': boolean
  }
}

export interface CompanionOptions {
  /** True if missing. */
  fold?: boolean
  lessonId?: string | number
  title?: string
}

/** The commands, or the study tasks. */
export type InstructionRoute = 'instruction' | 'instruction-task'
