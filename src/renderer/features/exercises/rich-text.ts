import { cleanHtml } from '@/renderer/common/clean-html'
import { deployment } from '@/shared/deployment'

const { legacyDomain, domain } = deployment.exercisePictures
const escaped = (text: string) => text.replaceAll('.', '\\.')
const legacyAddress = new RegExp(`^http://([a-z\\d]+)\\.${escaped(legacyDomain)}/([a-z\\d]+)`, 'i')

/** Older problems name a host that pages can no longer load from. */
export const currentAddress = (address: string): string =>
  address.replace(legacyAddress, (_, name: string, key: string) => `https://qn-${name}.${domain}/${key}`)

/** Makes the rich text of a problem safe to show, and its formulas ready for the typesetter. */
export function changeBase64ToLatex(markup = ''): string {
  if (!markup) return ''
  const { body } = new DOMParser().parseFromString(cleanHtml(markup), 'text/html')
  for (const picture of body.querySelectorAll('img')) {
    if (picture.classList.contains('kfformula')) picture.replaceWith(formulaText(picture))
    else picture.setAttribute('src', currentAddress(picture.getAttribute('src') ?? ''))
  }
  return body.innerHTML
}

function formulaText({ dataset, style }: HTMLImageElement): HTMLSpanElement {
  const { latex = '', display = 'inline' } = dataset
  const [start, end] =
    display === 'block' ? ['[mathjax]', '[/mathjax]'] : ['[mathjaxinline]', '[/mathjaxinline]']
  const span = document.createElement('span')
  span.className = 'kfformula-latex'
  span.style.cssText = `position:relative;display:${display};padding:0 10px;${style.cssText}`
  span.textContent = start + latex + end
  return span
}
