/** Finds and removes the markup in a text. Apart from the other utilities, which the first page loads. */

const htmlTags =
  'a abbr address area article aside audio b base bdi bdo blockquote body br button canvas caption cite code ' +
  'col colgroup data datalist dd del details dfn dialog div dl dt em embed fieldset figcaption figure footer ' +
  'form h1 h2 h3 h4 h5 h6 head header hgroup hr html i iframe img input ins kbd keygen label legend li link ' +
  'main map mark math menu menuitem meta meter nav noscript object ol optgroup option output p param picture ' +
  'pre progress q rb rp rt rtc ruby s samp script section select slot small source span strong style sub ' +
  'summary sup svg table tbody td template textarea tfoot th thead time title tr track u ul var video wbr'
const html = new RegExp(
  `<!doctype html>|<x-[^>]+>|<(?:${htmlTags.replaceAll(' ', '|')})(?:[\\s/][^>]*)?>`,
  'i',
)

export const isHtml = (text: string): boolean => html.test(text)

/** A bare word in a tag is an attribute only if HTML has such a one: "a<b and c>d" are two comparisons. */
const bareAttributes =
  'allowfullscreen|async|autoplay|checked|controls|defer|disabled|download|hidden|loop|muted|nowrap|open|reversed|selected'
const attribute = `(?:[a-z_:][\\w:.-]*\\s*=\\s*(?:"[^"]*"|'[^']*'|[^\\s"'=<>\`]+)|${bareAttributes})`
const tagNamed = (name: string) => `</?(${name})(?:\\s+${attribute})*\\s*/?>`
const tagHere = new RegExp(tagNamed('[a-z][a-z\\d-]*'), 'iy')
const knownTags = new Set(htmlTags.split(' '))

/**
 * The tag at this place of a paragraph. A single letter may be a variable and an unknown name a placeholder, as in "a<b>c",
 * "List<String>" and "Dear <Name>", so these need their other half, which may still come while the text is growing.
 */
export function tagAt(text: string, at: number, isGrowing = false): string | undefined {
  tagHere.lastIndex = at
  const [found, name = ''] = tagHere.exec(text) ?? []
  if (!found || /=|\/>$/.test(found) || (name.length > 1 && knownTags.has(name.toLowerCase()))) return found
  const hasOtherHalf = found.startsWith('</')
    ? new RegExp(`<${name}[\\s>]`, 'i').test(text.slice(0, at))
    : new RegExp(`</${name}\\s*>`, 'i').test(text.slice(at))
  const mayCome = isGrowing && !found.startsWith('</') && !/\w/.test(text[at - 1] ?? '')
  return hasOtherHalf || mayCome ? found : undefined
}

/** Between two letters or numbers, but not beside a word in italics: "*run*ning", "parl*ons*". */
const innerStar =
  /\*(?<=[\p{L}\p{N})\]}）]\*)(?<!(?<![\p{L}\p{N}*])\*\p{L}+\*)(?=[\p{L}\p{N}([{（])(?!\p{L}+\*(?![\p{L}\p{N}*([{（]))/u
    .source
const latinSides = /(?<=[\w)\]}）]\*)(?=[\w([{（])/.source
const inEquation = /(?:(?<=[=＝][^，。；"<>\n]{0,40})|(?=[^，。；"<>\n]{0,40}[=＝]))/.source
/** Not beside a word in bold: "**CO**2", "pH**7**". */
const power = /\*\*(?<=[\w)\]]\*\*)(?<!\*\*\p{L}+\*\*)(?=\d)(?![\d.]+\*\*(?!\d))/u.source

/** Stars that multiply or raise to a power: "2*3", "x**2". Between Chinese words they do so only in an equation. */
export const productSign = `${innerStar}(?:${latinSides}|${inEquation})|${power}`

const markdown: [RegExp, string][] = [
  // Not in pairs: the other half may be in another piece of the reply.
  [new RegExp(`(${productSign}|(?<= )\\*(?= ))|\\*`, 'gu'), '$1'],
  [/\[([^\]]*)\]\([^)]*[./#:][^)]*\)/g, '$1'],
  [/__(.+?)__/g, '$1'],
  [/~~/g, ''],
  [/_([^_]+)_/g, '$1'],
  [/^-[ \t]+/gm, ''],
  [/^#+[ \t]*/gm, ''],
  [/^>[ \t]+/gm, ''],
  [/^-{3,}$/gm, ''],
  // Others are placeholders, such as "<Name>".
  [new RegExp(tagNamed(`center|font|think|${htmlTags.replaceAll(' ', '|')}`), 'gi'), ''],
  [/&(?:nbsp|e[mn]sp);/g, ' '],
  [/\n\s*\n/g, '\n'],
]

/** Strips markdown syntax for text-to-speech. */
export function stripMarkdown(text: string | undefined): string {
  return markdown.reduce((rest, [sign, kept]) => rest.replace(sign, kept), text ?? '').trim()
}
