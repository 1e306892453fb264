import katex from 'katex'
import 'katex/contrib/mhchem'

const options = { strict: false, throwOnError: false, output: 'html', maxSize: 50 } as const

/**
 * `normalizeLatexDelimiters` drops the names of environments. The typesetter needs one for these marks outside of
 * any environment.
 */
const needsEnvironment: [marks: RegExp, name: string][] = [
  [/@[<>AV=|.]/, 'CD'],
  [/(?<!\\)&/, 'aligned'],
]

/** A formula that has an error shows as its source, in red unless it is still being written. */
export function typeset(tex: string, displayMode: boolean, { isUnfinished = false } = {}): string {
  const outside = tex.replace(/\\begin\{([^}]*)\}[\s\S]*?\\end\{\1\}/g, '')
  const [, name] = needsEnvironment.find(([marks]) => displayMode && marks.test(outside)) ?? []
  const source = name ? `\\begin{${name}}${tex}\\end{${name}}` : tex
  const errorColor = isUnfinished ? 'currentcolor' : '#cc0000'
  const markup = katex.renderToString(source, { ...options, displayMode, errorColor })
  return displayMode ? `<span class="formula-block">${markup}</span>` : markup
}
