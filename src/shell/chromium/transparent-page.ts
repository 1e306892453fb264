import type { OpenedPage } from './browser'
import { callInPage } from './page-script'

// `adoptStyles` runs in the page; the main process has no DOM types.
declare const self: unknown
declare const top: unknown
declare const document: { adoptedStyleSheets: object[] }
declare const CSSStyleSheet: new () => { replaceSync(css: string): void }

function adoptStyles(css: string): void {
  if (self !== top) return
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(css)
  document.adoptedStyleSheets.push(sheet)
}

const styles = {
  // An app window would handle drag regions itself and hide their mouse events from the shell's script.
  alpha: `html::after {
    content: ''; position: fixed; inset: 0; pointer-events: none; -webkit-app-region: no-drag
  }`,
  // The margin for a card's shadow would be a white slab over whatever lies beneath. A hairline takes the
  // shadow's place, or one white card on another would have no edge.
  unavailable: `:root { --window-margin: 0px !important }
  html::after {
    content: ''; position: fixed; inset: 0; z-index: calc(infinity); border: 1px solid #8888; pointer-events: none
  }`,
}

/** Adapts the pages of a window that asked for transparency to what it got. */
export function styleTransparentPage({ session, transparency }: OpenedPage): void {
  if (!transparency) return
  const source = callInPage(adoptStyles, styles[transparency])
  session.tell('Page.addScriptToEvaluateOnNewDocument', { source })
}
