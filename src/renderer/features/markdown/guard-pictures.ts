import { foreignPicture } from '@/renderer/common/foreign-picture'
import { showUnreadable } from '@/renderer/ui/show-unreadable'

const otherAddresses = ['srcset', 'poster', 'background']
/** In a style and in an SVG, every other function may load a picture, however its name is written. */
const mayLoad = /(?<!\b(?:rgba?|calc|matrix|rotate|scale|translate))\(/i

/** A text may be a student's. Call this before its elements are in the page, where they would load their pictures. */
export function guardPictures(content: DocumentFragment): void {
  for (const other of content.querySelectorAll('source, video, audio, image, feImage')) other.remove()
  for (const element of content.querySelectorAll('[srcset], [poster], [background], [style], svg, svg *')) {
    const isLoaded = ({ name, value }: Attr) =>
      otherAddresses.includes(name) ||
      ((name === 'style' || element instanceof SVGElement) && mayLoad.test(value))
    for (const { name } of [...element.attributes].filter(isLoaded)) element.removeAttribute(name)
  }
  for (const image of content.querySelectorAll('img')) {
    const address = foreignPicture(image.getAttribute('src') ?? '', 'full')
    if (!address) {
      image.replaceWith(image.alt)
      continue
    }
    image.src = address
    image.addEventListener('error', showUnreadable)
  }
}
