/*
 * Drives `queueUntilReady` with a hand-made module whose `win` is swapped by assignment, and reads
 * from `arrived` which messages got through and in what order.
 */
import type { BrowserWindow } from '@/shell'
import { EventEmitter } from 'node:events'
import { expect, it } from 'vitest'
import { queueUntilReady, type WindowModule } from './window-module'

const openedWindow = () => ({ webContents: new EventEmitter() }) as unknown as BrowserWindow

it('what is said to a page that does not listen yet waits for it, and for the next window’s page', () => {
  const arrived: string[] = []
  const plain = {
    win: undefined as BrowserWindow | undefined,
    send: (_notice: string, { version }: { version: string }) => void arrived.push(version),
  }
  const queued = queueUntilReady(plain as unknown as WindowModule)
  const say = (version: string) => queued.sendWhenReady('app-version', { version })

  say('before the window')
  plain.win = openedWindow()
  say('before the page')
  expect(arrived).toEqual([])
  queued.ready()
  say('at once')
  // Another window object is enough: `win` no longer equals the one that `ready` remembered, so
  // the message waits.
  plain.win = openedWindow()
  say('to the next page')
  expect(arrived).toEqual(['before the window', 'before the page', 'at once'])
  queued.ready()
  expect(arrived.at(-1)).toBe('to the next page')

  // The window stays the same here. The listener that `ready` put on its `webContents` forgets it,
  // so messages wait again.
  plain.win.webContents.emit('render-process-gone')
  say('after a crash')
  expect(arrived.at(-1)).toBe('to the next page')
  queued.ready()
  expect(arrived.at(-1)).toBe('after a crash')
})
