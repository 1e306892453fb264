/*
 * Lets pages join the master store and send it their changes. Pages of the two director windows
 * take a detour through `two-lessons` in both directions, while the others deal with the store
 * directly.
 */
import type { BrowserWindow } from '@/shell'
import { lumo } from '../lumo'
import { directorPage, forwardFromDirector } from '../two-lessons'
import { directorLessonWindow, directorWindow } from '../windows/director-windows'
import { listen } from './answer'

/**
 * Reads `win` anew for each message, so a window that was created after registration is
 * recognised.
 */
const isDirector = (sender: BrowserWindow) =>
  sender === directorWindow.win || sender === directorLessonWindow.win

/** Connects the pages' copies of the store to the master copy. */
export function answerStoreMessages(): void {
  listen('store-join', (_nothing, sender) =>
    lumo.store.join(isDirector(sender) ? directorPage(sender.webContents) : sender.webContents),
  )
  listen('store-dispatch', (message, sender) => {
    if (isDirector(sender)) forwardFromDirector(sender.webContents, message)
    else lumo.store.forward(message)
  })
}
