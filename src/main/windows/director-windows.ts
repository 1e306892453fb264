import type { DirectorLessonOptions } from '@/shared/channels/director'
import { isMac } from '@/shared/platform'
import { app, powerMonitor, powerSaveBlocker, screen, type BrowserWindow } from '@/shell'
import { setTimeout as sleep } from 'node:timers/promises'
import { notify } from '../channels/answer'
import { lumo } from '../lumo'
import { subscribe } from '../subscribe'
import { putOnAir } from '../two-lessons'
import { lessonBounds, stripWidth } from './director-bounds'
import { isFullScreen, outOfFullScreen, setFullScreen } from './full-screen'
import { isWithin } from './within-area'
import { externalDisplay, offerDevTools, placeWindow, queueUntilReady, windowModule } from './window-module'

/** The page waits 3 s each for the cards and the slides. */
const longestSave = 7000

function reloadAfterCrash(win: BrowserWindow): void {
  win.webContents.on('render-process-gone', () =>
    setTimeout(() => lumo.willQuitApp || win.isDestroyed() || win.webContents.reload(), 1000),
  )
}

/** A crashed page never answers. */
let hasCrashed = false

/** Only the station can end the lesson on air, and its page is loaded again in a moment. */
function isStationAway(): boolean {
  const isOpen = controls.win && !controls.win.isDestroyed()
  return Boolean(hasCrashed && isOpen && picture.win && !lumo.willQuitApp)
}

let onSaved: (isSaved: boolean) => void = () => {}
/** The director's page has saved what was asked of it, or could not. */
export const directorSaved = (isSaved: boolean): void => onSaved(isSaved)

/** The editor may hold edits that the autosave has not sent yet. Resolves to false if the page could not save them. */
async function saveEdits(
  notice: 'director-save-before-quit' | 'director-save-before-sign-out',
): Promise<boolean> {
  if (hasCrashed) return true
  const saved = new Promise<boolean>(resolve => (onSaved = resolve))
  controls.send(notice)
  return Promise.race([saved, sleep(longestSave, true)])
}

const controls = windowModule({
  name: 'director',
  key: 'director',
  window: () => ({
    width: 1200,
    height: 720,
    minWidth: 330,
    autoHideMenuBar: true,
    // The autosave and the station's counter run while the window is covered.
    webPreferences: { backgroundThrottling: false },
  }),
  address: () => ({ page: 'director' }),
  initEvent(win) {
    const withdrawDevTools = offerDevTools(win, 'CommandOrControl+Shift+K')
    hasCrashed = false
    win.webContents.on('render-process-gone', (_event, details) => {
      console.error('director render-process-gone:', details)
      hasCrashed = true
    })
    reloadAfterCrash(win)
    win.webContents.on('did-finish-load', () => (hasCrashed = false))
    let isQuitting = false
    win.on('close', event => {
      withdrawDevTools()
      if (hasCrashed && !isStationAway()) return
      event.preventDefault()
      if (hasCrashed) return
      if (!lumo.willQuitApp) return notify(win, 'check-close')
      if (isQuitting) return
      isQuitting = true
      void saveEdits('director-save-before-quit').then(() => {
        isQuitting = false
        resumeQuit()
      })
    })
    return () => {
      withdrawDevTools()
      if (hasCrashed && !lumo.willQuitApp) closeDirector()
    }
  },
})

/** The scheme list, the editor and the station. Its page decides whether it may close. */
export const directorWindow = Object.assign(controls, {
  /** Makes room for the lesson window, unless that goes to an external display. */
  setMiniSize(wantsExternal: boolean): void {
    const { win } = controls
    if (!win) return
    const { bounds, workArea } = screen.getPrimaryDisplay()
    const external = wantsExternal ? externalDisplay() : undefined
    // There the lesson window would cover it.
    const isCovered = external && screen.getDisplayMatching(win.getBounds()).id === external.id
    if (external && !isCovered) return
    win.unmaximize()
    placeWindow(win, external ? workArea : { ...bounds, width: stripWidth, height: workArea.height })
  },
})

function placeLesson(wantsExternal = false) {
  const external = wantsExternal ? externalDisplay()?.bounds : undefined
  const titleBar = isMac() ? 23 : 0
  return lessonBounds(screen.getPrimaryDisplay().workArea, external, titleBar)
}

/** The lesson window belongs on an external display, if there is one. */
let isForExternal = false

const picture = windowModule<DirectorLessonOptions>({
  name: 'director-lesson',
  devTools: 'CommandOrControl+Shift+J',
  window: options => ({
    ...placeLesson(options.externalDisplay),
    frame: false,
    hasShadow: false,
    autoHideMenuBar: true,
    // It is recorded also while other windows cover it.
    webPreferences: { backgroundThrottling: false },
  }),
  address: ({ programId, lessonId = '' }) => ({
    page: 'director',
    route: `lesson/${programId}`,
    query: { id: lessonId },
  }),
  initEvent(win, options) {
    console.log('director lesson window:', win.getBounds())
    win.setAspectRatio(16 / 9)
    // The page never sees a double click on its drag region: the system maximises the window instead.
    win.on('maximize', () => {
      win.unmaximize()
      setFullScreen(win, true)
    })
    win.on('enter-full-screen', () => notify(win, 'director-fullscreen-changed', true))
    win.on('leave-full-screen', () => notify(win, 'director-fullscreen-changed', false))
    reloadAfterCrash(win)
    win.on('close', event => {
      if (isStationAway() || askToEndDirector()) event.preventDefault()
    })
    const awakeId = powerSaveBlocker.start('prevent-display-sleep')
    isForExternal = options.externalDisplay ?? false
    const takeOffAir = putOnAir(options.lessonId)
    win.once('closed', () => {
      powerSaveBlocker.stop(awakeId)
      takeOffAir()
    })
    return subscribe(powerMonitor, {
      suspend: () => console.log('系统挂起'),
      resume: () => console.log('系统恢复'),
      'lock-screen': () => console.log('The system is lock screen'),
      'unlock-screen': () => console.log('The system is unlock screen'),
    })
  },
})

/** The slide on air: the picture that is recorded or pushed. */
export const directorLessonWindow = Object.assign(queueUntilReady(picture), {
  toggleFullScreen(): void {
    if (picture.win) setFullScreen(picture.win, !isFullScreen(picture.win))
  },
  /** Its display is gone: it is placed anew, beside the station if there is no other. */
  comeBack(): void {
    const { win } = picture
    if (!win) return
    const isLost = isForExternal && !externalDisplay()
    const bounds = win.getBounds()
    if (!isLost && isWithin(screen.getDisplayMatching(bounds).bounds, bounds)) return
    directorWindow.setMiniSize(isForExternal)
    // From full screen it would return to the display that is gone.
    if (!isMac()) setFullScreen(win, false)
    outOfFullScreen(win, () => placeWindow(win, placeLesson(isForExternal)))
  },
  getMediaSourceId: (): string | null => picture.win?.getMediaSourceId() ?? null,
})

/**
 * Closing the main window or the lesson's would end what is on air, so the station asks first. Returns true if the
 * window has to stay open for that.
 */
export function askToEndDirector(): boolean {
  const station = controls.win
  if (!picture.win || !station || station.isDestroyed() || lumo.willQuitApp || hasCrashed) return false
  controls.show()
  notify(station, 'check-close')
  return true
}

/** Goes on with a quit that the director window has held up. */
function resumeQuit(): void {
  if (!lumo.willQuitApp) return
  controls.destroy()
  if (lumo.main.quitsWhenClosed) app.quit()
}

/**
 * Before the user signs out, which can still fail: the director stays open. Returns false if the teacher has to decide
 * something there first: the lesson is on air, or something could not be saved.
 */
export async function saveDirector(): Promise<boolean> {
  if (!controls.win || (await saveEdits('director-save-before-sign-out'))) return !askToEndDirector()
  controls.show()
  return false
}

/** Before the next user of a shared computer comes. Returns false if the lesson on air has to end first. */
export async function leaveDirector(): Promise<boolean> {
  if (askToEndDirector()) return false
  if (controls.win) await saveEdits('director-save-before-quit')
  controls.destroy()
  return true
}

/** Closes both windows without asking, and returns to the main window. */
export function closeDirector(): void {
  controls.destroy()
  picture.close()
  lumo.main.show(true)
}
