import { bridge } from './bridge'

/** A page without the focus, as over a slide show, may not write to the clipboard itself. */
export const copyText = (text: string): Promise<void> => bridge.invoke('copy-text', text)
