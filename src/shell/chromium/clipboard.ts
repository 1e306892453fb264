import { ShellBrowserWindow } from './browser-window'

/** A page may write to it only while it has the focus, so the focused window's page does. */
export const clipboard = {
  async writeText(text: string): Promise<void> {
    const windows = ShellBrowserWindow.getAllWindows()
    const win = windows.find(each => each.isFocused()) ?? windows[0]
    await win?.webContents.executeJavaScript(`navigator.clipboard.writeText(${JSON.stringify(text)})`, true)
  },
}
