import { packageManifest } from '@/shared/manifest'
import { release } from 'node:os'
import { lumo } from '../lumo'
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
  listen('show-thank-win', () => creditsWindow.show())
  listen('close-thank-win', () => creditsWindow.close())
}
