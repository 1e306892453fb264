import { bridge } from './bridge'

/** During a show the main process takes Escape from every window, but an input method needs it to cancel its text. */
export function reportComposing(): void {
  const report = ({ type }: Event) => bridge.send('text-composing', type === 'compositionstart')
  for (const event of ['compositionstart', 'compositionend', 'pagehide'])
    window.addEventListener(event, report)
}
