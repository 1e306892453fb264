import { bridge } from '@/renderer/common/bridge'
import type { FormulaPicture } from './formula-image'

/** A formula's picture with its TeX. */
export interface PlacedFormula extends FormulaPicture {
  tex: string
}

/** An empty picture of this size, in place of a file that the page cannot read. */
const blankPicture = ({ width, height }: { width: number; height: number }) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"/>`,
  )}`

/**
 * Has every picture of a reply stored as a file. The page shows its own copies; the files' paths are put into the
 * finished text only, since markdown would not take them as they are. The presentation program must not open an
 * address from a reply itself, so what cannot be downloaded becomes text.
 */
export async function fetchPictures(content: DocumentFragment, formulas: Map<string, PlacedFormula>) {
  /** By the address that the page shows. */
  const paths = new Map<string, string>()

  async function fetchPicture(image: HTMLImageElement): Promise<void> {
    const address = image.getAttribute('src') ?? ''
    const formula = formulas.get(address)
    if (formula) {
      image.src = `${blankPicture(formula)}#${address}`
      image.alt = formula.tex
      paths.set(image.src, formula.filePath)
      return
    }
    const isWebAddress = /^https?:\/\//i.test(address)
    const picture = isWebAddress && (await bridge.invoke('download-addin-picture', address))
    if (!picture) {
      console.error('下载图片失败:', address)
      return image.replaceWith(image.alt || (isWebAddress ? address : ''))
    }
    image.src = URL.createObjectURL(new Blob([picture.content], { type: picture.type }))
    paths.set(image.src, picture.path)
  }
  await Promise.all([...content.querySelectorAll('img')].map(fetchPicture))
  const images = [...content.querySelectorAll('img')]

  return {
    /** Resolves once the pictures have their sizes. */
    loaded: () => Promise.allSettled(images.map(image => image.decode())),

    putPathsInto(copy: Element): void {
      for (const image of copy.querySelectorAll('img')) {
        const path = paths.get(image.getAttribute('src') ?? '')
        if (path) image.setAttribute('src', path)
      }
    },

    release(): void {
      for (const address of paths.keys()) if (address.startsWith('blob:')) URL.revokeObjectURL(address)
    },
  }
}
