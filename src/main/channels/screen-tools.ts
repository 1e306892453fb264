/*
 * Passes requests of the pages on to the screenshot windows, the laser window and the list of
 * capture sources. Most channels are one-way and hand their payload straight to a window object,
 * which holds the state; nothing is kept here. Only the question for capture sources returns a
 * result.
 */
import { platformProfile } from '@/shared/platform'
import { listSources } from '../capture-sources'
import { lumo } from '../lumo'
import { laserWin } from '../windows/laser-window'
import { screenshotWin } from '../windows/screenshot-windows'
import { answer, listen } from './answer'

/** Channels for the screenshot, the pointer tools and screen capture. */
export function answerScreenTools(): void {
  listen('enable-screenshot', () => screenshotWin.show())
  listen('screenshot-has-ready', screenshotWin.ready)
  listen('screenshot-focus', screenshotWin.setScreenFocus)
  listen('screenshot-select-screen', display => screenshotWin.send('screenshot-select-screen', display))
  // A page may send no options; `hide` then gets undefined rather than failing here.
  listen('close-screenshot', options => screenshotWin.hide(options?.isRestoreLesson))
  listen('send-msg-to-screenshot', message => {
    // A message without an `op` is dropped.
    if (message.op) screenshotWin.send('message-from-process', message)
  })

  listen('open-laser', () => laserWin.show())
  listen('close-laser', () => laserWin.hide())
  listen('toggle-laser', (size = {}) => laserWin.toggleWinSize(size))
  listen('press-key', ({ keyCode }) => lumo.store.dispatch('setKeyCode', keyCode))
  listen('endshow-laser', () => {
    if (platformProfile() === 'win32') lumo.main.send('endshow')
  })

  answer('DESKTOP_CAPTURER_GET_SOURCES', async ({ types, thumbnailSize }) => {
    // Sources are reduced to four plain fields. One without a picture keeps its place in the list,
    // with an empty string as its thumbnail.
    const sources = await listSources({ types, thumbnailSize })
    // A native image cannot cross the bridge into a sandboxed page.
    return sources.map(({ id, name, display_id, thumbnail }) => ({
      id,
      name,
      display_id,
      thumbnail: thumbnail.isEmpty() ? '' : thumbnail.toDataURL(),
    }))
  })
}
