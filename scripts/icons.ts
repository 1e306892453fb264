/*
 * Turns the SVG pictures named in the glyph maps into a web font with its style sheet and into a
 * sprite module, and lets Vite import the sheet and the sprite by virtual names. The first such
 * import starts the build, whose results go to a cache folder named by a hash of the inputs. Font
 * and sheet are tied only by a glyph's position in `glyphs`, so both must walk that map in the
 * same order.
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import svg2ttf from 'svg2ttf'
import svgpath from 'svgpath'
import type { Plugin } from 'vite'
import { compress } from 'wawoff2'
import { glyphs, symbols } from '../src/renderer/ui/icons/glyphs.ts'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')
const pictures = join(root, 'src/renderer/ui/icons/svg')
const cache = join(root, '.cache/icons')

/** Generates the icon font with its style sheet, and the sprite, when a page imports them. */
export function iconsPlugin(): Plugin {
  // Both imports share this promise, so the pictures are read once, and a later change to one
  // needs a new plugin instance.
  let made: Promise<string> | undefined
  const files: Record<string, string> = {
    'virtual:icon-font.css': 'iconfont.css',
    'virtual:icon-sprite': 'sprite.js',
  }
  return {
    name: 'icons',
    async resolveId(id) {
      // The result is a real path, so the sheet's relative font address resolves beside it.
      if (files[id]) return join(await (made ??= makeIcons()), files[id])
    },
  }
}

/** Returns the folder with `iconfont.css`, `iconfont.woff2` and `sprite.js`; cached until an icon changes. */
export async function makeIcons(): Promise<string> {
  const all = { ...glyphs, ...symbols }
  const svgs = new Map([...new Set(Object.values(all))].map(name => [name, readPicture(name)]))
  // The script's own source is hashed too, so changed drawing code gets a new folder.
  const hash = createHash('sha256').update(readFileSync(fileURLToPath(import.meta.url)))
  // The map is spread into pairs, because JSON would write a Map as `{}`.
  const state = hash.update(JSON.stringify([all, ...svgs])).digest('hex')
  const folder = join(cache, state.slice(0, 16))
  if (existsSync(join(folder, 'iconfont.css'))) return folder

  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'sprite.js'), `export default ${JSON.stringify(sprite(all, svgs))}`)
  writeFileSync(join(folder, 'iconfont.woff2'), await font(svgs))
  writeFileSync(join(folder, 'iconfont.css'), sheet()) // last: it marks the folder as complete
  return folder
}

interface Picture {
  size: number
  markup: string
}

function readPicture(name: string): Picture {
  const svg = readFileSync(join(pictures, `${name}.svg`), 'utf8')
  // The `\1` demands a square: `0 0 24 24` gives size 24, while `0 0 24 20` throws.
  const [, size, markup] = /^<svg xmlns="[^"]+" viewBox="0 0 (\d+) \1">(.+)<\/svg>\s*$/s.exec(svg) ?? []
  if (!size || !markup) throw new Error(`${name}.svg: expected <svg xmlns="…" viewBox="0 0 N N">…</svg>`)
  return { size: Number(size), markup }
}

/** The first character of the font's glyphs, in the private use area. */
const firstCode = 0xe61e
const em = 1024
const descent = 128

async function font(svgs: Map<string, Picture>): Promise<Uint8Array> {
  const drawn = Object.values(glyphs).map((picture, index) => {
    const { size, markup } = svgs.get(picture)!
    const [, path] = /^<path d="([^"]+)"\/>$/.exec(markup) ?? []
    if (!path) throw new Error(`${picture}.svg: a glyph is one <path d="…"/>, filled, without strokes`)
    const scale = em / size
    let closed = false
    // SVG's y axis points down and a font's points up, hence the flip and the shift: at size 1024,
    // y 0 becomes 896 and y 1024 becomes -128. `abs` also makes the command letters upper case,
    // which the comparisons below rely on.
    const outline = svgpath(path)
      .scale(scale, -scale)
      .translate(0, em - descent)
      .abs()
      .round(1)
      .iterate((segment, _index, x, y) => {
        // A contour may start where the last one closed; svg2ttf needs an explicit move.
        const restart = closed && segment[0] !== 'M'
        // Set only after `restart` has looked at the previous segment. After a Z, x and y are the
        // start of the closed contour.
        closed = segment[0] === 'Z'
        if (restart) return [['M', x, y], segment]
      })
    // Index 2 gets 58912 here and the same code as `\e620` in the sheet.
    return `<glyph glyph-name="g${index}" unicode="&#${firstCode + index};" d="${outline}"/>`
  })
  const face = `<font-face font-family="iconfont" units-per-em="${em}" ascent="${em - descent}" descent="-${descent}"/>`
  const svgFont = `<svg><defs><font id="iconfont" horiz-adv-x="${em}">${face}<missing-glyph/>${drawn.join('')}</font></defs></svg>`
  // A fixed creation time keeps the font's bytes the same for the same pictures.
  return compress(svg2ttf(svgFont, { ts: 0 }).buffer)
}

function sheet(): string {
  const rules = Object.keys(glyphs).map(
    (name, index) => `.${name}::before { content: '\\${(firstCode + index).toString(16)}' }`,
  )
  return `@font-face {
  font-family: iconfont;
  src: url('./iconfont.woff2') format('woff2');
  font-display: block;
}
/* Zero specificity, so that a size class wins in any style sheet order. */
:where(.iconfont) {
  font-size: 16px;
}
.iconfont {
  font-family: iconfont !important;
  font-style: normal;
  -webkit-font-smoothing: antialiased;
  -moz-osx-font-smoothing: grayscale;
}
${rules.join('\n')}
`
}

/** Every symbol under its glyph's name. A picture with several names is drawn once and used by each. */
function sprite(names: Record<string, string>, svgs: Map<string, Picture>): string {
  const uses = Object.values(names)
  // The two positions differ only if several names use the picture: in a, b, a they are 0 and 2
  // for a.
  const shared = [...svgs].filter(([picture]) => uses.indexOf(picture) !== uses.lastIndexOf(picture))
  const drawings = shared.map(([picture, { markup }]) => `<g id="${picture}">${markup}</g>`)
  const symbols = Object.entries(names).map(([name, picture]) => {
    const { size, markup } = svgs.get(picture)!
    const content = shared.some(([other]) => other === picture) ? `<use href="#${picture}"/>` : markup
    return `<symbol id="${name}" viewBox="0 0 ${size} ${size}">${content}</symbol>`
  })
  return `<svg aria-hidden="true" style="display:none"><defs>${drawings.join('')}</defs>${symbols.join('')}</svg>`
}
