/*
 * Shows open dialogs and message boxes as windows whose page reports the user's next action. Both
 * entry points split off the optional parent window, then hand a callback to a shared helper that
 * opens the window, runs the callback and passes on its result, or undefined if the window closes
 * first. The open dialog asks again for each folder the user visits, the message box asks once. A
 * focused dialog with a parent gives the keyboard back before it goes.
 */
import type {
  BrowserWindow,
  Dialog,
  FileFilter,
  MessageBoxOptions,
  MessageBoxReturnValue,
  OpenDialogOptions,
  OpenDialogReturnValue,
  Point,
  Rectangle,
} from 'electron'
import { once } from 'node:events'
import { readdir, stat } from 'node:fs/promises'
import { basename, dirname, extname, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { app } from './app'
import { ShellBrowserWindow } from './browser-window'
import { showDialog, type DialogAnswer, type DialogContent } from './dialog-page'
import type { Preventable } from './events'
import { callInPage } from './page-script'
import { dialogPage } from './page-server'
import { screen } from './screen'

/** In milliseconds. */
const maxHandBackTime = 500

/** In the middle of a window, but within its display. */
function placeOver(bounds: Rectangle, width: number, height: number): Point {
  const { workArea } = screen.getDisplayMatching(bounds)
  const x = bounds.x + (bounds.width - width) / 2
  const y = bounds.y + (bounds.height - height) / 2
  // The outer max wins, so a dialog larger than the work area keeps its top left corner visible.
  // With a work area from 0 to 1920, a parent at x 1700 that is 400 wide and a dialog of 560,
  // centring gives 1620 and the limit makes it 1360.
  return {
    x: Math.round(Math.max(Math.min(x, workArea.x + workArea.width - width), workArea.x)),
    y: Math.round(Math.max(Math.min(y, workArea.y + workArea.height - height), workArea.y)),
  }
}

/**
 * A dialog goes once its parent has the keyboard. Otherwise the window manager chooses who gets it, and leaves out a
 * window that the task bar doesn't have.
 */
async function handBack(win: ShellBrowserWindow, parent: ShellBrowserWindow): Promise<void> {
  // Listening starts before the call, so a focus event sent during it is not missed.
  const taken = once(parent, 'focus')
  parent.focus()
  await Promise.race([taken, wait(maxHandBackTime)]) // a hidden parent takes nothing
  // Calling close() here could run the 'close' handler again, which prevents closing while the
  // dialog still has the focus.
  if (!win.isDestroyed()) win.destroy()
}

/** A dialog is an ordinary window, so tests can operate it like a user. */
async function ask<T>(
  parent: ShellBrowserWindow | undefined,
  title: string,
  [width, height]: [number, number],
  talk: (show: (content: DialogContent) => Promise<DialogAnswer>) => Promise<T>,
): Promise<T | undefined> {
  const place = parent && placeOver(parent.getBounds(), width, height)
  const own = { parent: parent as unknown as BrowserWindow | undefined }
  const win = new ShellBrowserWindow({ width, height, ...place, title, show: false, ...own })
  win.on('close', (event: Preventable) => {
    if (!parent || !win.isFocused()) return
    event.preventDefault()
    void handBack(win, parent)
  })
  const closed = new Promise<undefined>(done => win.once('closed', () => done(undefined)))
  // Can be called repeatedly in the same window, as each call replaces the page's body.
  const show = (content: DialogContent) =>
    win.webContents.executeJavaScript(callInPage(showDialog, { title, ...content })) as Promise<DialogAnswer>
  const answered = win.loadURL(dialogPage).then(() => {
    win.show()
    return talk(show)
  })
  // A failed load or script, for example because the window went away in the middle of a question,
  // doesn't reach the caller: it waits for the window to close and counts as no answer.
  const answer = await Promise.race([answered.catch(() => closed), closed])
  if (!win.isDestroyed()) win.close()
  // The 'close' handler may delay closing while the parent takes the focus, so callers continue
  // only after that.
  await closed
  return answer
}

const inChinese = (language = app.getLocale()) => language.startsWith('zh')

/** Accepts both of Electron's overloads: with and without a parent window. */
function readArguments<Options>(args: unknown[]): [ShellBrowserWindow | undefined, Options] {
  const [first, second] = args
  return first instanceof ShellBrowserWindow ? [first, second as Options] : [undefined, first as Options]
}

/**
 * A folder that can't be read gives just the '..' entry, so the user can still leave it.
 * Subfolders are listed whatever the filters say.
 */
async function listFolder(path: string, foldersOnly: boolean, filters: FileFilter[] = []) {
  const extensions = filters.flatMap(filter => filter.extensions)
  const matches = (name: string) =>
    extensions.length === 0 ||
    extensions.some(one => one === '*' || extname(name).toLowerCase() === `.${one}`)
  const found = await readdir(path, { withFileTypes: true }).catch(() => [])
  const entries = found
    .filter(({ name }) => !name.startsWith('.'))
    .map(entry => ({ name: entry.name, folder: entry.isDirectory() }))
    .filter(({ name, folder }) => folder || (!foldersOnly && matches(name)))
    .toSorted((a, b) => Number(b.folder) - Number(a.folder) || a.name.localeCompare(b.name))
  // Added last, because the filter for hidden names would remove it and sorting could move it.
  return [{ name: '..', folder: true }, ...entries]
}

const isFolder = (path: string): Promise<boolean> =>
  stat(path).then(
    found => found.isDirectory(),
    () => false,
  )

/** Goes from folder to folder until a path is chosen. */
async function showOpenDialog(...args: unknown[]): Promise<OpenDialogReturnValue> {
  const [parent, options] = readArguments<OpenDialogOptions>(args)
  const wantsFolder = options.properties?.includes('openDirectory') ?? false
  // An absolute default path replaces the home folder, a relative one is looked up inside it.
  const start = resolve(app.getPath('home'), options.defaultPath ?? app.getPath('documents'))
  const startsInFolder = await isFolder(start)
  let folder = startsInFolder ? start : dirname(start)
  let name = startsInFolder ? '' : basename(start)
  // The user may have chosen another language for the client than for the system.
  const language = await parent?.webContents.executeJavaScript('document.documentElement.lang')
  const [refuse, choose] = inChinese(language as string) ? ['取消', '选择'] : ['Cancel', 'Choose']
  const path = await ask(parent, options.title ?? choose, [560, 440], async show => {
    for (;;) {
      const answer = await show({
        folder: { path: folder, entries: await listFolder(folder, wantsFolder, options.filters) },
        name,
        buttons: [refuse, options.buttonLabel || choose],
        defaultButton: 1,
      })
      if (answer.button === 0) return undefined
      const chosen = resolve(folder, answer.entry ?? answer.name)
      const leadsOn = await isFolder(chosen)
      // An opened entry has no button, so it only navigates. An empty name resolves to the current
      // folder, which is a valid choice when a folder is wanted. A chosen file need not exist.
      if (answer.button === 1 && (wantsFolder ? leadsOn : answer.name && !leadsOn)) return chosen
      name = leadsOn ? '' : basename(chosen)
      folder = leadsOn ? chosen : dirname(chosen)
    }
  })
  return { canceled: path === undefined, filePaths: path === undefined ? [] : [path] }
}

async function showMessageBox(...args: unknown[]): Promise<MessageBoxReturnValue> {
  const [parent, options] = readArguments<MessageBoxOptions>(args)
  const {
    message,
    detail,
    buttons = [],
    defaultId = 0,
    cancelId = 0,
    checkboxLabel,
    checkboxChecked = false,
  } = options
  const answer = await ask(parent, options.title ?? app.getName(), [420, 220], show =>
    show({
      message,
      detail,
      checkbox: checkboxLabel ? { label: checkboxLabel, checked: checkboxChecked } : undefined,
      buttons: buttons.length > 0 ? buttons : [inChinese() ? '确定' : 'OK'],
      defaultButton: defaultId,
    }),
  )
  // Closing the window leaves no answer, so the checkbox reports its initial state.
  return { response: answer?.button ?? cancelId, checkboxChecked: answer?.checked ?? checkboxChecked }
}

/** `alert` has one button, `confirm` and `prompt` also have Cancel. */
export async function askForPage(win: ShellBrowserWindow, type: string, message: string): Promise<boolean> {
  const [no, yes] = inChinese() ? ['取消', '确定'] : ['Cancel', 'OK']
  const buttons = type === 'alert' ? [yes] : [no, yes]
  const { response } = await showMessageBox(win, { message, buttons, defaultId: buttons.length - 1 })
  // The accepting button is the last one. Closing gives response 0, which is false for two buttons
  // but true for an alert, whose only button is 0.
  return response === buttons.length - 1
}

export const dialog = {
  showOpenDialog,
  showMessageBox,
} as unknown as Dialog
