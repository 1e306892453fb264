import type { WindowCommand } from '@/shared/channels/home-window'
import { lumo } from '../lumo'
import { openInBrowser } from '../pages'
import { isFullScreen, setFullScreen } from '../windows/full-screen'
import { settingsWindow } from '../windows/settings-window'
import { listen } from './answer'
import { leaveLesson } from './lesson-window'

/** The main window as the home and login pages use it. */
export function answerHomeWindow(): void {
  // The title bar's buttons. Closed from a lesson, the window only goes back to its home size.
  listen('win-close', ({ page }) => (page ? leaveLesson() : lumo.main.close()))
  listen('win-minimize', () => lumo.main.minimize())
  listen('toggle-full-screen', flag => lumo.main.setFullScreen(flag))
  listen('toggle-maximize', flag => lumo.main.toggleMaximize(flag))

  listen('index-win-resize', command => resize(command))
  listen('login-win-show', () => lumo.main.show())
  listen('pre-index-class-open', () => lumo.main.showInactive())
  listen('open-external', openInBrowser)
}

function resize(command: WindowCommand): void {
  if (command.type === 'index-mini') lumo.main.minimize()
  if (command.type === 'index-close') lumo.main.close(command.params)
  if (command.type === 'main-resize') {
    if (lumo.main.win && isFullScreen(lumo.main.win)) lumo.main.setFullScreen(false)
    // A lesson, or the enlarged home page, has made the window non-resizable.
    lumo.main.win?.setResizable(true)
    lumo.main.resize(command.params)
  }
  if (command.type === 'setting-mini') settingsWindow.minimize()
  if (command.type === 'setting-max') setFullScreen(settingsWindow.win, command.params)
}
