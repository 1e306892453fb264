/*
 * Downloads or copies a card's code, starting from the element that was clicked, so a single
 * listener on a container can serve the cards in it.
 */
import { copyText } from '@/renderer/common/copy-text'
import { useToast } from '@/renderer/ui/use-toast'

function download(code: string): void {
  const address = URL.createObjectURL(new Blob([code], { type: 'text/markdown' }))
  const link = document.createElement('a')
  link.href = address
  link.download = 'code.md'
  link.click()
  // An object URL keeps its blob in memory until it is revoked.
  URL.revokeObjectURL(address)
}

/** Serves the actions of the code cards in an element: pass it the element's clicks. */
export function useCodeActions(): (target: Element) => void {
  const toast = useToast()

  return target => {
    const action = target.closest<HTMLElement>('[data-code-action]')?.dataset['codeAction']
    // Outside a card the code is an empty string rather than an error.
    const code = target.closest('.hl-code')?.querySelector('code')?.textContent ?? ''
    if (action === 'download') {
      download(code)
    } else if (action === 'copy') {
      copyText(code).then(
        () => toast({ type: 'success', message: '复制成功' }),
        error => console.error('[copy code] exception:%s', error),
      )
    }
  }
}
