import type { BrowserWindow } from 'electron'
import { ShellBrowserWindow } from './browser-window'
import type { DevToolsSession } from './devtools'
import { dialog } from './dialog'

const jpeg = ['jpg', 'jpeg']
const extensions: Record<string, string[]> = {
  'image/*': [...jpeg, 'png', 'gif', 'webp', 'bmp', 'svg'],
  'image/jpeg': jpeg,
  'image/jpg': jpeg,
  'image/png': ['png'],
}

/** The extensions for a field's `accept`. A type that is not in the list admits every file. */
const accepted = (types: string): string[] =>
  (types.toLowerCase().match(/[^\s,]+/g) ?? []).flatMap(type =>
    type.startsWith('.') ? [type.slice(1)] : (extensions[type] ?? ['*']),
  )

/**
 * Lets the file fields of a page or frame open the shell's own dialog. Chromium's may open below another program's
 * slide show, and until it is answered the page takes neither clicks nor keys.
 */
export function takeOverFileFields(session: DevToolsSession, contents: unknown): void {
  let isAsking = false

  async function ask(backendNodeId: number): Promise<void> {
    const { object } = await session.send('DOM.resolveNode', { backendNodeId })
    const run = (functionDeclaration: string) =>
      session.send('Runtime.callFunctionOn', {
        objectId: object.objectId,
        functionDeclaration,
        returnByValue: true,
      })
    const { result } = await run('function () { return this.accept }')
    const filters = [{ name: '', extensions: accepted(result.value as string) }]
    const parent = ShellBrowserWindow.fromWebContents(contents) as unknown as BrowserWindow
    const { filePaths: files } = await dialog.showOpenDialog(parent, { filters })
    if (files.length > 0) await session.send('DOM.setFileInputFiles', { files, backendNodeId })
    else await run(`function () { this.dispatchEvent(new Event('cancel', { bubbles: true })) }`)
  }

  session.on('Page.fileChooserOpened', ({ backendNodeId }) => {
    if (!backendNodeId || isAsking) return // the second click of a double click
    isAsking = true
    ask(backendNodeId)
      .catch(() => {}) // the page has gone meanwhile
      .finally(() => (isAsking = false))
  })
  session.tell('Page.setInterceptFileChooserDialog', { enabled: true })
}
