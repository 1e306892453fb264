import type { LaserToolTypes } from '@/shared/constants'
import { globalShortcut } from '@/shell'
import { lumo } from './lumo'
import { laserWin } from './windows/laser-window'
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

const escapeKey: Keys = { ESC: onEscape }

/** Registers the global shortcuts. They stay registered until the client quits. */
export function registerShortcuts(): void {
  hold(presenterKeys)
  followLaserSetting()
  console.log('global shortcuts: registered')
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

/** A show runs, and the lesson page would not get the key by itself. */
let isEscapeWanted = false
/** A file dialog of one of our windows needs the key. */
let isEscapeUsed = false

/** At all other times than during a show, or while a pointer tool is on, Escape is left to the other programs. */
export function followEscape(isWanted = isEscapeWanted): void {
  isEscapeWanted = isWanted
  const isInShow = isWanted && !isEscapeUsed && !lumo.main.isIntray && !worksBesideShow()
  ;(isInShow || lumo.store.state.laster.enable ? hold : release)(escapeKey)
}

export function followEscapeUse(isUsed: boolean): void {
  isEscapeUsed = isUsed
  followEscape()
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

/** What fills the screen above all windows closes first. The lesson page decides the rest. */
function onEscape(): void {
  if (screenshotWin.isShown()) screenshotWin.hide()
  else if (lumo.store.state.laster.enable) laserWin.fold()
  else lumo.main.send('endshow')
}

/** The teacher is in a window that lies above the show, such as the companion's. It gets the key itself. */
function worksBesideShow(): boolean {
  const { main, danmulive, laser, liveAvatarWin, ...others } = lumo.windows
  return Object.values(others).some(win => win.isFocused())
}
