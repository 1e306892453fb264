import { bridge } from './bridge'

/** During a show the main process takes Escape from every window, but a file dialog needs it to cancel. */
export function reportEscapeUse(): void {
  const report = (isUsed: boolean) => () => bridge.send('uses-escape', isUsed)
  const isFileField = ({ target }: Event) => target instanceof HTMLInputElement && target.type === 'file'
  window.addEventListener('click', event => isFileField(event) && report(true)(), true)
  for (const end of ['change', 'cancel', 'pagehide']) window.addEventListener(end, report(false), true)
}
