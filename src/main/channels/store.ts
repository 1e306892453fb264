import { lumo } from '../lumo'
import { listen } from './answer'

/** Connects the pages' copies of the store to the master copy. */
export function answerStoreMessages(): void {
  listen('store-join', (_nothing, sender) => lumo.store.join(sender.webContents))
  listen('store-dispatch', message => lumo.store.forward(message))
}
