/** Finds the HTML in a text. Apart from the other utilities, which the first page loads. */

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
const tagHere = new RegExp(`</?([a-z][a-z\\d-]*)(?:\\s+${attribute})*\\s*/?>`, 'iy')
const knownTags = new Set(htmlTags.split(' '))

/**
 * The tag at this place of a paragraph. It may be a comparison, a placeholder or the name of a tag, as in "a<b>c",
 * "Dear <Name>" and "<div> is a block", so it needs its other half, which may still come while the text is growing.
 */
export function tagAt(text: string, at: number, isGrowing = false): string | undefined {
  tagHere.lastIndex = at
  const [found, name = ''] = tagHere.exec(text) ?? []
  if (!found || /\/>$|^<(?:[bh]r\b|(?:img|source)\s)/i.test(found)) return found
  const isKnown = name.length > 1 && knownTags.has(name.toLowerCase())
  if (found.startsWith('</'))
    return isKnown || new RegExp(`<${name}[\\s>]`, 'i').test(text.slice(0, at)) ? found : undefined
  const mayCome = isGrowing && (isKnown || !/\w/.test(text[at - 1] ?? ''))
  return mayCome || new RegExp(`(?<!\`)</${name}\\s*>`, 'i').test(text.slice(at)) ? found : undefined
}
