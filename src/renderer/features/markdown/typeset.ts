import katex from 'katex'
import 'katex/contrib/mhchem'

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

/** Without a star these are numbered. */
const unnumbered = (tex: string) =>
  tex.replace(/(\\(?:begin|end)\{(?:equation|align|alignat|gather))\}/g, '$1*}')

/** A formula that has an error shows as its source, in red unless it is still being written. */
export function typeset(tex: string, displayMode: boolean, { isUnfinished = false } = {}): string {
  const source = displayMode ? inEnvironment(unnumbered(tex)) : unnumbered(tex)
  const errorColor = isUnfinished ? 'currentcolor' : '#cc0000'
  const markup = katex.renderToString(source, { ...options, displayMode, errorColor, throwOnError: false })
  return displayMode ? `<span class="formula-block">${markup}</span>` : markup
}

/** The same for a picture, which a formula with an error doesn't get. */
export const typesetOrThrow = (tex: string): string =>
  katex.renderToString(unnumbered(tex), { ...options, displayMode: true })
