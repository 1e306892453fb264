import type { LaserToolTypes } from '@/shared/constants'
import { platformProfile } from '@/shared/platform'
import { globalShortcut } from '@/shell'
import { lumo } from './lumo'
import { laserWin } from './windows/laser-window'
import { placeOverlays } from './windows/overlays'
import { screenshotWin } from './windows/screenshot-windows'

type Keys = Record<string, () => void>

/** The keys that presenter remotes send. */
const presenterKeys: Keys = {
  'Ctrl+Shift+Alt+F6': () => setKeyCodeValue('longTapUp'),
  'Ctrl+Shift+Alt+F7': () => setKeyCodeValue('longTapDown'),
  'Ctrl+Shift+Alt+F8': () => setKeyCodeValue('confirm'),
  'Ctrl+Shift+Alt+F9': () => setKeyCodeValue('longTapConfirm'),
}

const laserKeys: Keys = {
  'Ctrl+E': () => enableLaster('laser'),
  'Ctrl+L': () => enableLaster('magnifier'),
  'Ctrl+J': () => enableLaster('spotlight'),
}

const screenshotKeys: Keys = { 'Ctrl+Alt+A': () => screenshotWin.show() }

const fullScreenKeys: Keys = { ESC: onEscape }

/** Registers the global shortcuts. They stay registered until the client quits. */
export function registerShortcuts(): void {
  hold(presenterKeys)
  followLaserSetting()
}

/** The laser's keys are left to other programs while the setting is off. */
export const followLaserSetting = (): void =>
  (lumo.store.state.normalSet.enableShortcuts ? hold : release)(laserKeys)

let isTeaching = false

/** The screenshot key is registered while the teacher is in a lesson, if the setting is on. */
export function followScreenshotSetting(isInLesson = isTeaching): void {
  isTeaching = isInLesson
  const isWanted = isInLesson && lumo.store.state.normalSet.screenshotShortcuts
  ;(isWanted ? hold : release)(screenshotKeys)
}

/** A view of ours that can fill the screen is open. */
let isViewOpen = false

/**
 * Escape ends a pointer tool, or a show in full screen, where another program often has the focus. At all other times
 * it belongs to that program, and to our own dialogs.
 */
export function followFullScreen(): void {
  const { fullscreen, laster } = lumo.store.state
  const isShowing = isViewOpen && fullscreen && !lumo.main.isIntray
  ;(laster.enable || isShowing ? hold : release)(fullScreenKeys)
}

export function holdEscape(isWanted: boolean): void {
  isViewOpen = isWanted
  followFullScreen()
}

function hold(keys: Keys): void {
  for (const [accelerator, action] of Object.entries(keys)) {
    if (globalShortcut.isRegistered(accelerator)) continue
    if (!globalShortcut.register(accelerator, action)) console.error('registration failed', accelerator)
  }
}

const release = (keys: Keys) =>
  Object.keys(keys).forEach(accelerator => globalShortcut.unregister(accelerator))

function setKeyCodeValue(key: string): void {
  lumo.store.dispatch('setKeyCode', key)
  console.log('global keyCode:', key)
}

/** Pressing the active tool's key turns the tool off. */
function enableLaster(tool: LaserToolTypes): void {
  const { store } = lumo
  const { enable, activeTool } = store.state.laster
  if (!enable) {
    // First the window: a new one starts with the spotlight.
    laserWin.show()
    store.dispatch('setLaster', { visible: true, activeTool: tool, enable: true })
  } else if (activeTool !== tool) {
    store.dispatch('setLaster', { activeTool: tool })
  } else {
    laserWin.fold()
  }
}

function onEscape(): void {
  const { store, main } = lumo
  if (screenshotWin.isShown()) return screenshotWin.hide()
  if (store.state.laster.enable) return laserWin.fold()
  store.dispatch('setFullscreen', false)
  main.setFullScreen(false)
  if (platformProfile() === 'win32') {
    main.send('endshow')
    placeOverlays()
  }
  console.log('ESC pressed')
}
