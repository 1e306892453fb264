/** Code, and formulas that have the dollar form already, stay as they are. */
const kept = /```[\s\S]*?(?:```|$)|`[^`\n]+`|\$\$[\s\S]*?\$\$/
const environment = /\\begin\{(equation|align|alignat|gather|CD)\}([\s\S]*?)\\end\{\2\}/
const formula = new RegExp(
  `(${kept.source})|${environment.source}|\\\\\\[([\\s\\S]*?)\\\\\\]|\\$\\s*(.*?)\\s*\\$|\\\\\\(\\s*(.*?)\\s*\\\\\\)`,
  'g',
)

/** Rewrites a model's formulas into the dollar forms that the markdown renderer reads. */
export function normalizeLatexDelimiters(text: string): string
export function normalizeLatexDelimiters(text?: string | null): string | null | undefined
export function normalizeLatexDelimiters(text?: string | null): string | null | undefined {
  return text?.replace(formula, (_found, same, _name, body, brackets, dollars, parentheses) => {
    const display = body ?? brackets
    return same ?? (display === undefined ? `$${dollars ?? parentheses}$` : `$$${display}$$`)
  })
}
