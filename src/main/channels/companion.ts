import { lumo } from '../lumo'
import { listen } from './answer'

/** Channels for the lecture companion's window. */
export function answerCompanion(): void {
  listen('open-lecture-assistant', () => lumo.companion?.show())
  listen('send-msg-to-lecture-assistant', message => {
    if (message.op) lumo.companion?.send('message-from-process', message)
  })
}
