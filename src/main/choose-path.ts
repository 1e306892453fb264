import { dialog, type BrowserWindow, type OpenDialogOptions } from '@/shell'
import { followEscapeUse } from './shortcuts'

/** Asks for a file or a folder. Undefined if the user cancels, also by Escape over a show. */
export async function choosePath(
  win: BrowserWindow | undefined,
  options: OpenDialogOptions,
): Promise<string | undefined> {
  followEscapeUse(true)
  try {
    const { filePaths } = await (win ? dialog.showOpenDialog(win, options) : dialog.showOpenDialog(options))
    return filePaths[0]
  } finally {
    followEscapeUse(false)
  }
}
