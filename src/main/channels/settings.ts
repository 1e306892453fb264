/*
 * Connects the settings page to the master store, the registry and the two windows concerned. A
 * changed setting takes one path: the page's message is dispatched to the store, and the
 * subscriber below then updates the shortcuts.
 */
import { packageManifest } from '@/shared/manifest'
import { platformProfile } from '@/shared/platform'
import { release } from 'node:os'
import { getDefaultServer, setDefaultServer } from '../default-server'
import { lumo } from '../lumo'
import { followLaserSetting, followScreenshotSetting } from '../shortcuts'
import { creditsWindow } from '../windows/credits-window'
import { openSettings, settingsWindow, stopLoadingView } from '../windows/settings-window'
import { answer, listen } from './answer'

/** The settings window, what it changes, and the credits window that opens from it. */
export function answerSettings(): void {
  answer('index-fetch-version', () => packageManifest.version)
  answer('system-version', () => release(), '')
  listen('index-open-setting', (options = {}) => openSettings(options))
  listen('index-close-setting', () => settingsWindow.close())
  answer('stop-loading-view', () => stopLoadingView())
  listen('index-update-normalset', settings => lumo.store.dispatch('setNormalSet', settings))
  answer('save-settings', () => lumo.store.flush(), false)
  // Reacts to the store and not to the channel, so a `setNormalSet` dispatched elsewhere in the
  // main process counts too. The test is for the key, not its value: `{ enableShortcuts: false }`
  // must also run `followLaserSetting`, while `{ defaultServer: 2 }` touches no shortcut.
  lumo.store.subscribe(({ type, payload }) => {
    if (type !== 'setNormalSet' || !payload) return
    if ('enableShortcuts' in payload) followLaserSetting()
    if ('screenshotShortcuts' in payload) followScreenshotSetting()
  })
  listen('toggle-laser-shortcut', followLaserSetting)
  listen('toggle-screenshot-shortcut', () => followScreenshotSetting())
  // Asking has a side effect: a valid number is also dispatched into `normalSet`.
  answer('get-default-server', getDefaultServer, -1)
  listen('change-default-server', ({ defaultServer }) => {
    // Writes the registry only. The store keeps its old `defaultServer` until the channel above is
    // asked again.
    if (platformProfile() === 'win32') return setDefaultServer(defaultServer)
  })
  listen('show-thank-win', () => creditsWindow.show())
  listen('close-thank-win', () => creditsWindow.close())
}
