import { bridge } from '@/renderer/common/bridge'
import { typesetOrThrow } from '@/renderer/features/markdown/typeset'
import katexStyles from 'katex/dist/katex.min.css?inline'

export interface FormulaPicture {
  filePath: string
  /** In CSS pixels. */
  width: number
  height: number
}

/** Pixels of the file for each of its width: a projector shows a slide larger than the page. */
const scale = 4

/** An SVG picture loads no files, so its fonts are in its styles. */
async function loadStyles(): Promise<string> {
  const withFonts = [...katexStyles.matchAll(/url\("?([^")]+\.woff2)"?\)/g)].map(
    async ([source, address]) => {
      const content = new Uint8Array(await (await fetch(address!)).arrayBuffer())
      return [source, `url(data:font/woff2;base64,${btoa(String.fromCharCode(...content))})`] as const
    },
  )
  return (await Promise.all(withFonts)).reduce(
    (css, [source, font]) => css.replace(source, font),
    // As on the page, where the sizes are measured.
    `* { box-sizing: border-box } ${katexStyles}`,
  )
}

/** A formula's number would be set at the far end of a line whose width a picture doesn't have. */
const withNumberBeside = (tex: string) =>
  tex.replace(
    /\\tag(\*?)\s*\{([^{}]*)\}/g,
    (_tag, star, label) => `\\qquad\\text{${star ? label : `(${label})`}}`,
  )

/** The typeset formula, or an empty element if it has an error. */
function typesetBox(tex: string): HTMLElement {
  const box = document.createElement('div')
  // Some lines and accents stand out a little.
  box.style.cssText =
    'all: initial; display: block; width: max-content; padding: 3px 2px 1px; font-size: 16px'
  try {
    box.innerHTML = typesetOrThrow(withNumberBeside(tex))
    box.querySelector<HTMLElement>('.katex-display')!.style.margin = '0'
    // Without the space of a text line a small formula ends at its line's bottom, as a picture in a text should.
    // Several lines need that space, and so do strokes over a sign, as in "≠".
    if (!box.querySelector('.katex-newline, .katex-thinbox'))
      box.querySelector<HTMLElement>('.katex')!.style.lineHeight = '0'
  } catch (error) {
    console.error('[formulaImage] exception:', error)
  }
  return box
}

/** Typesets the formulas, and waits for the fonts, without which their sizes are wrong. */
async function layOut(formulas: string[]) {
  const host = document.createElement('div')
  host.style.cssText = 'position: fixed; left: -9999px'
  host.append(...formulas.map(typesetBox))
  document.body.append(host)
  // Fonts begin to load when something needs them.
  host.getBoundingClientRect()
  await document.fonts.ready
  let end = 0
  const boxes = [...host.children].map(box => {
    const { width, height } = box.getBoundingClientRect()
    const top = end
    end += Math.ceil(height)
    return { box, top, width: Math.ceil(width), height: Math.ceil(height) }
  })
  host.remove()
  return boxes
}

/** Draws TeX formulas as PNG files that the presentation add-in can read. */
export const formulaImage = {
  /**
   * Takes the formulas without their delimiters, and returns no picture of one that has an error. All are in one SVG,
   * because reading the fonts takes longer than anything else.
   */
  async render(formulas: string[]): Promise<(FormulaPicture | undefined)[]> {
    if (formulas.length === 0) return []
    const [boxes, styles] = await Promise.all([layOut(formulas), loadStyles()])
    const parts = boxes.map(({ box, top, width, height }) => {
      const content = new XMLSerializer().serializeToString(box)
      return `<foreignObject y="${top}" width="${width}" height="${height}">${content}</foreignObject>`
    })
    const size = `width="${Math.max(...boxes.map(({ width }) => width))}" height="${boxes.at(-1)!.top + boxes.at(-1)!.height}"`
    const image = new Image()
    image.src = `data:image/svg+xml,${encodeURIComponent(
      `<svg xmlns="http://www.w3.org/2000/svg" ${size}><style>${styles}</style>${parts.join('')}</svg>`,
    )}`
    await image.decode()
    return Promise.all(
      boxes.map(async ({ box, top, width, height }) => {
        if (!box.firstChild) return undefined
        const canvas = new OffscreenCanvas(width * scale, height * scale)
        const context = canvas.getContext('2d')!
        context.scale(scale, scale)
        context.drawImage(image, 0, -top)
        const blob = await canvas.convertToBlob()
        const content = new Uint8Array(await blob.arrayBuffer())
        const filePath = await bridge.invoke('save-addin-picture', { type: 'png', content })
        return { filePath, width, height }
      }),
    )
  },
}
