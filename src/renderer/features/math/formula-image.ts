import { bridge } from '@/renderer/common/bridge'
import { loadTypesetter } from './typesetter'

export interface FormulaPicture {
  filePath: string
  /** In CSS pixels. */
  width: number
  height: number
}

/** Pixels of the file for each of its width: a projector shows a slide larger than the page. */
const scale = 4

/** Draws TeX formulas as PNG files that the presentation add-in can read. */
export const formulaImage = {
  /** Loads the typesetter ahead of the first formula. */
  async load(): Promise<void> {
    await loadTypesetter('svg', {
      svg: { fontCache: 'none' },
      // Otherwise a long formula becomes several pictures.
      output: { linebreaks: { inline: false } },
    })
  },

  /** Takes the TeX without its delimiters. Never rejects. */
  async render(tex: string): Promise<FormulaPicture | { error: string }> {
    try {
      return await draw(tex)
    } catch (error) {
      console.error('[formulaImage] exception:', error)
      return { error: '图片转换失败' }
    }
  },
}

/** A formula's number would be set at the far end of a line whose width a picture doesn't have. */
const withNumberBeside = (tex: string) =>
  tex.replace(
    /\\tag(\*?)\s*\{([^{}]*)\}/g,
    (_tag, star, label) => `\\qquad\\text{${star ? label : `(${label})`}}`,
  )

async function draw(tex: string): Promise<FormulaPicture> {
  await formulaImage.load()
  const typesetter = await loadTypesetter()
  const container = await typesetter.tex2svgPromise(withNumberBeside(tex), { display: true, em: 10, ex: 5 })
  const svg = container.querySelector('svg')
  // An error is drawn as a black bar.
  if (!svg || svg.querySelector('[data-mml-node="merror"]')) throw new Error('not a formula')
  const image = new Image()
  image.src = `data:image/svg+xml,${encodeURIComponent(svg.outerHTML)}`
  await image.decode()
  const { width, height } = image
  const canvas = new OffscreenCanvas(width * scale, height * scale)
  canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height)
  const blob = await canvas.convertToBlob()
  const content = new Uint8Array(await blob.arrayBuffer())
  const filePath = await bridge.invoke('save-addin-picture', { type: 'png', content })
  return { filePath, width, height }
}
