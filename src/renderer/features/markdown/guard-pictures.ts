import { foreignPicture } from '@/renderer/common/foreign-picture'
import { showUnreadable } from '@/renderer/ui/show-unreadable'

const otherAddresses = ['srcset', 'poster', 'background']

/** A text may be a student's. Call this before its elements are in the page, where they would load their pictures. */
export function guardPictures(content: DocumentFragment): void {
  for (const other of content.querySelectorAll('picture > source, image, feImage')) other.remove()
  for (const element of content.querySelectorAll<HTMLElement>('[srcset], [poster], [background], [style]')) {
    for (const name of otherAddresses) element.removeAttribute(name)
    if (element.style.cssText.includes('url(')) element.removeAttribute('style')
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
