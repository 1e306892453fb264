import katex from 'katex'
import 'katex/contrib/mhchem'
import type { Formula } from './formula-at'

const options = { strict: false, output: 'html', maxSize: 50 } as const

/** Models leave the environment out. The typesetter needs one for these marks outside of any. */
const needsEnvironment: [marks: RegExp, name: string][] = [
  [/@[<>AV=|.]/, 'CD'],
  [/(?<!\\)&/, 'aligned'],
]

/** A display formula in the environment that its marks need. */
export function inEnvironment(tex: string): string {
  const outside = tex.replace(/\\begin\{([^}]*)\}[\s\S]*?\\end\{\1\}/g, '')
  const [, name] = needsEnvironment.find(([marks]) => marks.test(outside)) ?? []
  return name ? `\\begin{${name}}${tex}\\end{${name}}` : tex
}

/**
 * Without a star these are numbered, and a percent sign begins a comment, which models forget: "$50%$". Names for references
 * and packages to load mean nothing to the typesetter.
 */
const corrected = (tex: string) =>
  tex
    .replace(/(\\(?:begin|end)\{(?:equation|align|alignat|gather))\}/g, '$1*}')
    .replace(/(?<!\\)%/g, '\\%')
    .replace(/\\(?:label|require)\s*\{[^{}]*\}/g, '')

/** Chemistry is one group, which no line can break; in a text a long reaction would end at the edge. */
const breakable = (tex: string) => tex.replace(/^\\ce(?=\{[^}])/, '\\expandafter\\ungroup\\ce')

/** A command at the end that may go on, or half of the closing dollars. */
const unfinishedEnd =
  /(?<=(?:^|[^\\])(?:\\\\)*)\\(?:(?:begin|end|(?:text)?color)\{[^}]*|(?:\\|sqrt)\[[^\]]*|[a-z]*)$|\$$/i

/** What has been written of a formula, with an end for all that is open. */
function closed(tex: string): string {
  const begun = tex.replace(unfinishedEnd, '')
  const ends: string[] = []
  for (const [mark, begin] of begun.matchAll(/\\begin\{([^}]*)\}|\\end\{[^}]*\}|\\[a-z]+|\\[^]|[{}]/gi)) {
    if (begin) ends.push(`\\end{${begin}}`)
    else if (mark === '\\left') ends.push('\\right.')
    else if (mark === '{') ends.push('}{}')
    else if (mark === '}' || mark === '\\right' || mark.startsWith('\\end')) ends.pop()
  }
  return `${begun}{}{}${ends.reverse().join('')}`
}

/**
 * A formula with the punctuation after it. One that has an error shows as its source, in red unless it is still being
 * written.
 */
export function typeset(
  { tex, isDisplay, isUnfinished }: Formula,
  marks: string,
  escape: (text: string) => string,
): string {
  // A fraction such as "a \over b" goes on up to the end of its braces, and a comment up to the end of its line.
  const body = !tex.includes('&') && /\\(?:over|atop|choose)(?![a-z])/i.test(tex) ? `{${tex}}` : tex
  const source = corrected(isUnfinished ? closed(tex) : body) + (marks && `\n\\text{\\footnotesize ${marks}}`)
  const errorColor = isUnfinished ? 'currentcolor' : '#cc0000'
  let markup = ''
  try {
    markup = katex.renderToString(isDisplay ? inEnvironment(source) : breakable(source), {
      ...options,
      macros: { '\\ungroup': '#1' },
      displayMode: isDisplay,
      errorColor,
      throwOnError: false,
    })
  } catch {
    // The option covers no fault of the typesetter, which for instance runs out of stack at very deep braces.
  }
  if (!markup || markup.startsWith('<span class="katex-error"'))
    markup = `<span style="color:${errorColor}">${escape(tex)}</span>${marks}`
  return isDisplay ? `<span class="formula-block">${markup}</span>` : markup
}

/** The same for a picture, which a formula with an error doesn't get. */
export const typesetOrThrow = (tex: string): string =>
  katex.renderToString(corrected(tex), { ...options, displayMode: true })
