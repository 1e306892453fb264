/*
 * Checks in Chromium that the generated icon font and the SVG sprite show the same pictures, and
 * that certain signs can be told apart. `draw` lays all glyphs out in a grid and takes one
 * screenshot, `cut` divides it into cells and turns each into a string of ink, and `difference`
 * compares two such strings. The order of `names` links a cell to its glyph, so the page and the
 * cutting must use the same order, cell size and number of columns.
 */
import { chromium } from 'playwright-core'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { makeIcons } from '../../scripts/icons'
import { findChromium } from '../../src/shell/chromium/browser'
import { glyphs } from '../../src/renderer/ui/icons/glyphs'

const names = Object.keys(glyphs)
const side = 48
const columns = 25

/** Each has its one place in title bars, toasts, dialogs and server lists, so nobody may mistake it for another. */
const signs = [
  ...['iconwinzuixiaohua', 'iconwinzuidahua', 'iconwinhuanyuan', 'iconwinguanbi'],
  ...['iconmac-zuixiaohua', 'iconmac-zuidahua', 'iconmac-huifu', 'iconmac-guanbi', 'icon16-guanbi'],
  ...['iconsuccess', 'iconerror', 'iconwarning', 'iconinfo'],
  ...['iconlm', 'iconpellow', 'icondravik', 'iconostrand', 'iconlumoranet'],
]

it('draws every glyph alike from the font and from the sprite', async () => {
  const folder = await makeIcons()
  const font = await readFile(join(folder, 'iconfont.woff2'), 'base64')
  // The page is set from a string and has no folder to load the font from, so the font is put into
  // the style sheet itself.
  const sheet = (await readFile(join(folder, 'iconfont.css'), 'utf8')).replace(
    './iconfont.woff2',
    `data:font/woff2;base64,${font}`,
  )
  const { default: sprite } = (await import(join(folder, 'sprite.js'))) as { default: string }

  const browser = await chromium.launch({ executablePath: findChromium(), args: ['--no-sandbox'] })
  try {
    const page = await browser.newPage({ viewport: { width: side * columns, height: 100 } })
    const draw = async (icon: (name: string) => string) => {
      // The sprite comes after the icons, so that it cannot push them out of their cells.
      await page.setContent(`<style>${sheet}
        body { margin: 0; display: grid; grid: auto-flow ${side}px / repeat(${columns}, ${side}px) }
        i, svg { font-size: ${side}px; line-height: 1; width: 1em; height: 1em; overflow: hidden }
      </style>${names.map(icon).join('')}${sprite}`)
      // The viewport is only 100 px high, about two rows; the full page is needed for the rest.
      const png = (await page.screenshot({ fullPage: true })).toString('base64')
      // Playwright sends the function's source to the page, where this module's constants do not
      // exist, so they go along as arguments.
      const icons = await page.evaluate(cut, [png, side, columns, names.length] as const)
      return Object.fromEntries(names.map((name, index) => [name, icons[index]!]))
    }
    const fromFont = await draw(name => `<i class="iconfont ${name}"></i>`)
    const fromSprite = await draw(name => `<svg><use href="#${name}"/></svg>`)

    // Must come before the comparison: two blank icons would give 0 / 0, and NaN never exceeds the
    // limit.
    expect(names.filter(name => dark(fromFont[name]!) < 10)).toEqual([])
    expect(names.filter(name => difference(fromFont[name]!, fromSprite[name]!) > 0.02)).toEqual([])

    // Slicing after the current index compares each pair once and no sign with itself.
    const alike = signs.flatMap((one, index) =>
      signs
        .slice(index + 1)
        .filter(other => difference(fromFont[one]!, fromFont[other]!) < 0.05)
        .map(other => `${one} and ${other}`),
    )
    expect(alike).toEqual([])
  } finally {
    await browser.close()
  }
})

/** An icon's pixels, row by row: "#" where it is dark, "." where it is light, "+" on an edge. */
type Ink = string

const dark = (ink: Ink) => ink.replaceAll(/[^#]/g, '').length

/** The share of an icon that is dark in one picture and light in the other. */
function difference(a: Ink, b: Ink): number {
  // Edge pixels in either picture are left out, because smoothing may differ. For "##+." and
  // "#.#." only the second place counts; both have two dark pixels, so the result is 1 / 2.
  const pixels = [...a].filter((pixel, index) => pixel !== b[index] && pixel !== '+' && b[index] !== '+')
  return pixels.length / Math.max(dark(a), dark(b))
}

// What a page has and Node has not.
declare const createImageBitmap: (blob: Blob) => Promise<{ width: number; height: number }>
declare class OffscreenCanvas {
  constructor(width: number, height: number)
  getContext(kind: '2d'): {
    drawImage(image: object, x: number, y: number): void
    getImageData(x: number, y: number, width: number, height: number): { data: Uint8ClampedArray }
  }
}

/** Runs in the page: cuts a screenshot into its icons. */
async function cut([png, side, columns, count]: readonly [string, number, number, number]): Promise<Ink[]> {
  const bitmap = await createImageBitmap(await (await fetch(`data:image/png;base64,${png}`)).blob())
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')
  canvas.drawImage(bitmap, 0, 0)
  return Array.from({ length: count }, (_, index) => {
    // Index 27 is in column 2 of row 1, so its cell starts at (96, 48).
    const x = (index % columns) * side
    const y = Math.floor(index / columns) * side
    const { data } = canvas.getImageData(x, y, side, side)
    // The red channel alone decides; values from 30 to 225 count as an edge.
    const pixel = (_: unknown, at: number) => (data[at * 4]! < 30 ? '#' : data[at * 4]! > 225 ? '.' : '+')
    return Array.from({ length: side * side }, pixel).join('')
  })
}
