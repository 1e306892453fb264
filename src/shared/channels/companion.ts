import type { ProcessMessage } from '../process-messages'

/** The lecture companion's window. */
export interface Channels {
  sends: {
    /** Opens the window, or unfolds it. */
    'open-lecture-assistant': void
    /** Dropped while no companion is open. */
    'send-msg-to-lecture-assistant': ProcessMessage<'lecture-assistant'>
  }
}
