import 'virtual:icon-font.css'
import type { glyphs, symbols } from './glyphs'

/** A glyph of the icon font: `<i class="iconfont icon16-guanbi" />`. */
export type GlyphName = keyof typeof glyphs

/** A symbol of the sprite: `<icon name="iconwarning" />`. Every glyph is one, and a few coloured pictures. */
export type IconName = GlyphName | keyof typeof symbols

let loading: Promise<void> | undefined

/** Loads the sprite in the background and inserts it, so that `<use href="#icon…">` renders. */
export function loadIcons(): Promise<void> {
  return (loading ??= import('virtual:icon-sprite').then(({ default: sprite }) => {
    document.body.insertAdjacentHTML('afterbegin', sprite)
  }))
}
