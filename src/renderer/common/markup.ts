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

/** Emphasis. In doubt the stars stay, and underscores always do: they are gaps and names. */
const emphasis = [
  // One word or number may be part of another: "c**a**t", "**3**kg", but not "x**2".
  /(?<!\*)(\*\*)(\p{L}+|(?<![\w)\]]\*\*)[\p{L}\p{N}]+)\*\*(?!\*)/u,
  // More words touch no factor: "x**2+y**2" are powers.
  /(?<![\w)\]*`])(\*\*\*?)(?![\s*/)])((?:`[^`]*`|[^`]){1,999}?)(?<![\s\p{Ps}*]|[\w)\],;](?=\*+\w))\1(?!\*)/u,
  // Italics are whole words with no star among them, unlike "2*3*4", "长*宽*高" and "*.txt".
  /(?<=^|[\s\p{Ps},:;，：；、。—]|\*\/|\p{sc=Han}(?=\*[a-z]{2}))(\*)(?![\s.,/)])([^*]+)(?<![\s\p{Ps}])\*(?![\w*]|(?<=\p{sc=Han}\*)\p{sc=Han})/iu,
]
const emphasisHere = emphasis.map(kind => new RegExp(kind, `${kind.flags}y`))

/** The emphasised text that begins at this place, and the stars on each side of it. */
export function emphasisAt(text: string, at: number): { stars: string; inside: string } | undefined {
  for (const kind of emphasisHere) {
    kind.lastIndex = at
    const [, stars, inside] = kind.exec(text) ?? []
    if (stars && inside) return { stars, inside }
  }
  return undefined
}

/** Applied to each line. */
const markdown: [RegExp, string][] = [
  [/(?<!!)\[([^\]]*)\]\([^)]*[./#:][^)]*\)/g, '$1'],
  ...emphasis.map((kind): [RegExp, string] => [new RegExp(kind, `${kind.flags}g`), '$2']),
  [/~~(.+?)~~/g, '$1'],
  [/_{2,}/g, ' '],
  [/^(?:\s*[-*]\s+|#+\s*|>\s+|-{3,}$)/, ''],
  // Others are placeholders, such as "<Name>".
  [new RegExp(tagNamed(`center|font|think|${htmlTags.replaceAll(' ', '|')}`), 'gi'), ''],
  [/&(?:nbsp|e[mn]sp);/g, ' '],
]

/** Removes the markdown from a piece of a text. `before`: the text up to there, which shows whether a line begins. */
export function withoutMarkdown(piece: string, before = ''): string {
  const context = /(?:^|\n)[ \t]*$/.test(before) ? '' : `x${before.at(-1)}`
  const lines = `${context}${piece}`
    .split('\n')
    .map(line => markdown.reduce((rest, [sign, kept]) => rest.replace(sign, kept), line))
  return lines
    .join('\n')
    .replace(/\n\s*\n/g, '\n')
    .slice(context.length)
}

/** Strips markdown syntax for text-to-speech. */
export const stripMarkdown = (text: string | undefined): string => withoutMarkdown(text ?? '').trim()
