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

const markdown: [RegExp, string][] = [
  [/\[([^\]]*)\]\([^)]*\)/g, '$1'],
  [/__(.+?)__/g, '$1'],
  [/\*\*(.+?)\*\*/g, '$1'],
  [/_([^_]+)_/g, '$1'],
  [/\*([^*]+)\*/g, '$1'],
  [/^-[ \t]+/gm, ''],
  [/^#+[ \t]*/gm, ''],
  [/^>[ \t]+/gm, ''],
  [/^-{3,}$/gm, ''],
  // Only tags: between two comparisons there may be a whole sentence.
  [/<\/?[a-z][\w-]*(?:\s[^<>]*|\/)?>/gi, ''],
  [/\n\s*\n/g, '\n'],
]

/** Strips markdown syntax for text-to-speech. */
export function stripMarkdown(text: string | undefined): string {
  return markdown.reduce((rest, [sign, kept]) => rest.replace(sign, kept), text ?? '').trim()
}
