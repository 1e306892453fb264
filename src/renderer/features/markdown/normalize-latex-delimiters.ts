const rewrites: [pattern: RegExp, replacement: string][] = [
  [/\\begin\{(equation|align|alignat|gather|CD)\}([\s\S]*?)\\end\{\1\}/g, '$$$$$2$$$$'],
  [/\\\[([\s\S]*?)\\\]/g, '$$$$$1$$$$'],
  [/\$\s*(.*?)\s*\$/g, '$$$1$$'],
  [/\\\(\s*(.*?)\s*\\\)/g, '$$$1$$'],
]

/** Rewrites a model's formulas into the dollar forms that the markdown renderer reads. */
export function normalizeLatexDelimiters(text: string): string
export function normalizeLatexDelimiters(text?: string | null): string | null | undefined
export function normalizeLatexDelimiters(text?: string | null): string | null | undefined {
  if (!text) return text
  // Only what is in the text as it came is rewritten, not the results of earlier rewrites.
  return rewrites
    .filter(([pattern]) => text.search(pattern) >= 0)
    .reduce((result, [pattern, replacement]) => result.replace(pattern, replacement), text)
}
