import { lumo } from '../lumo'
import { directorLessonWindow, directorPage, directorWindow } from '../windows/director-windows'
import { listen } from './answer'

/** Connects the pages' copies of the store to the master copy. */
export function answerStoreMessages(): void {
  listen('store-join', (_nothing, sender) => {
    const isDirector = sender === directorWindow.win || sender === directorLessonWindow.win
    lumo.store.join(isDirector ? directorPage(sender.webContents) : sender.webContents)
  })
  listen('store-dispatch', message => lumo.store.forward(message))
}
