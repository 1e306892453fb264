/*
 * Builds the HTML of a code block as a string, so text from outside must be escaped on its way in.
 */
import hljs from 'highlight.js/lib/common'

function highlight(code: string, language: string, escape: (text: string) => string): string {
  // An unknown language would make `highlight` throw; such code is shown plain.
  if (!hljs.getLanguage(language)) return escape(code)
  try {
    // The value is HTML with the code already escaped. `ignoreIllegals` keeps highlighting going
    // past syntax errors.
    return hljs.highlight(code, { language, ignoreIllegals: true }).value
  } catch (error) {
    console.error('[highlight] exception:%s', error)
    return escape(code)
  }
}

const action = (name: string, label: string) =>
  `<span class="hl-code-action" data-code-action="${name}" role="button" tabindex="0">${label}</span>`

/** A fenced block: its language and actions over the highlighted code. `useCodeActions` serves the actions. */
export function codeCard(code: string, language: string, escape: (text: string) => string): string {
  const actions = action('copy', '复制') + action('download', '下载')
  const header = `<div class="hl-code-header"><span>${escape(language)}</span><span>${actions}</span></div>`
  return `<div class="hl-code">${header}<pre class="hljs"><code>${highlight(code, language, escape)}</code></pre></div>`
}
