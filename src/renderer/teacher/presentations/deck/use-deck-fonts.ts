import { deployment } from '@/shared/deployment'
import type { DeckFont } from '@/shared/records/collection'
import { onScopeDispose } from 'vue'

/** A CSS string. The deck's names must not be able to end it. */
const quoted = (text: string) =>
  `"${text.replace(/["\\\n\r\f]/g, sign => `\\${sign.charCodeAt(0).toString(16)} `)}"`

const source = (file: string, format: string) => `url(${quoted(file)}) format("${format}")`

const fontFace = (family: string, sources: string[]) =>
  `@font-face { font-family: ${quoted(family)}; src: ${sources.join(', ')}; font-weight: normal; font-style: normal; }`

const deckFontFace = ({ FontFamily, FontKey, FontFile }: DeckFont) =>
  fontFace(FontFamily || FontKey || '', [
    source(`${FontFile}.woff`, 'woff'),
    source(`${FontFile}.ttf`, 'truetype'),
  ])

/** Declares the symbol fonts, and returns the function that declares a deck's. All last until the caller unmounts. */
export function useDeckFonts() {
  const blocks = new Map<string, HTMLStyleElement>()
  onScopeDispose(() => blocks.forEach(block => block.remove()))

  function declare(faces: string[]): void {
    const textContent = faces.join('\n')
    if (!textContent) return
    const block = blocks.get(textContent) ?? Object.assign(document.createElement('style'), { textContent })
    blocks.set(textContent, block)
    // Of two decks that use one family name, the last block wins.
    if (document.head.lastElementChild !== block) document.head.append(block)
  }

  const { symbol, wingdings } = deployment.symbolFonts
  declare([
    fontFace('symbol', [source(`${symbol}.ttf`, 'truetype')]),
    deckFontFace({ FontFamily: 'Wingdings', FontFile: wingdings }),
  ])

  return { loadFonts: (fonts?: DeckFont[]) => declare((fonts ?? []).map(deckFontFace)) }
}
