import { formulaImage, type FormulaPicture } from '@/renderer/features/math/formula-image'

/** A formula's picture with its TeX. */
export interface PlacedFormula extends FormulaPicture {
  tex: string
}

/** Dollar signs in code and in the addresses of pictures begin no formula. */
const skipped = /```[\s\S]*?(?:```|$)|`[^`\n]+`|!\[[^\n]*?\]\([^\n]*?\)/
const formula =
  /\$\$[\s\S]*?\$\$|\$[^$]+\$|\\\[[\s\S]*?\\\]|\\\(.*?\\\)|\\begin\{([^}]*)\}[\s\S]*?\\end\{\1\}/
const skippedOrFormula = new RegExp(`${skipped.source}|${formula.source}`, 'g')

/**
 * Draws the text's formulas. Each becomes a markdown picture whose address is a key of `pictures`. One that cannot
 * be drawn stays as text, and so do all after it.
 */
export async function replaceFormulas(
  text: string,
): Promise<{ text: string; pictures: Map<string, PlacedFormula> }> {
  const pictures = new Map<string, PlacedFormula>()
  let replaced = ''
  let end = 0
  for (const { 0: found, index } of text.matchAll(skippedOrFormula)) {
    if (/^(?:`|!\[)/.test(found)) continue
    const tex = formulaImage.strip(found)
    const picture = await formulaImage.render(tex)
    if ('error' in picture) {
      console.error('[insertMessage] formula:', picture.error)
      break
    }
    const key = `formula-${pictures.size}`
    pictures.set(key, { ...picture, tex })
    replaced += `${text.slice(end, index)}![](${key})`
    end = index + found.length
  }
  return { text: replaced + text.slice(end), pictures }
}
