import { cleanHtml } from '@/renderer/common/clean-html'

/** Makes a teacher's HTML safe to insert, with each formula picture replaced by its LaTeX between dollar signs. */
export function questionMarkup(html: string): string {
  // A parsed document is inert: it loads no picture and runs no handler.
  const { body } = new DOMParser().parseFromString(`<body>${html}`, 'text/html')
  for (const picture of body.querySelectorAll<HTMLElement>('img.kfformula[data-latex]')) {
    const { latex, display = 'inline' } = picture.dataset
    const fence = display === 'block' ? '$$' : '$'
    const formula = body.ownerDocument.createElement('span')
    formula.className = 'kfformula-latex'
    formula.textContent = fence + latex + fence
    formula.style.display = display
    formula.style.cssText += `position: relative; margin: 0 10px; ${picture.style.cssText}`
    picture.replaceWith(formula)
  }
  return cleanHtml(body.innerHTML)
}

/** Typesets the formulas that `questionMarkup` left as text. One that has an error stays as it is. */
export async function typesetFormulas(container: HTMLElement): Promise<void> {
  const formulas = container.querySelectorAll<HTMLElement>('.kfformula-latex:not(:has(*))')
  if (formulas.length === 0) return
  const [{ default: katex }] = await Promise.all([import('katex'), import('katex/dist/katex.min.css')])
  for (const formula of formulas) {
    const [, fence, latex] = /^(\$\$?)(.*)\1$/s.exec(formula.textContent) ?? []
    if (!latex) continue
    const text = formula.textContent
    try {
      katex.render(latex, formula, { displayMode: fence === '$$', strict: false })
    } catch {
      formula.textContent = text
    }
  }
}
