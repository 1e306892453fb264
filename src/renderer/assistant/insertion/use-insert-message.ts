/*
 * Turns a reply into styled content for the slide and sends it to the add-in, keeping a loading
 * state meanwhile. The reply becomes HTML with formula pictures, its pictures are stored as files,
 * and the result is laid out in the host element so that computed styles and sizes can be copied.
 * The loading state ends through `finishInsertion`, called by the user of this composable, by the
 * time limit or after an error.
 */
import { bridge } from '@/renderer/common/bridge'
import { useTimers } from '@/renderer/common/use-timers'
import { renderForSlide } from '@/renderer/features/markdown/markdown'
import { formulaImage } from './formula-image'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { ref, type Ref } from 'vue'
import { elementTree } from './element-tree'
import { fetchPictures, type PlacedFormula } from './reply-pictures'
import { copyHtmlWithStyles } from './styled-copy'

/** How long the add-in may take before we stop waiting for it. */
const timeout = 15_000

/** Puts replies on the current slide. They are laid out in `host`, whose styles they take along. */
export function useInsertMessage(host: Ref<HTMLElement | null>) {
  const { t } = useI18n()
  const toast = useToast()
  const { after } = useTimers()
  const insertLoading = ref(false)
  const loadingText = ref('')
  let stopWaiting = () => {}

  function finishInsertion(): void {
    stopWaiting()
    insertLoading.value = false
  }

  async function insertMessage(reply: string): Promise<void> {
    if (!reply) return
    // The time limit of an earlier insertion must not end the loading state of this one.
    stopWaiting()
    insertLoading.value = true
    loadingText.value = '插入中'
    try {
      bridge.send('assistant-insert-text', { text: await textForSlide(reply, host.value!) })
      // The limit starts after sending, so the time for drawing formulas and downloading pictures
      // doesn't count.
      stopWaiting = after(timeout, finishInsertion)
    } catch (error) {
      console.error('[insertMessage] exception:%s', error)
      finishInsertion()
      toast({ type: 'error', message: t('AI.ServeErrorTip') })
    }
  }

  return { insertLoading, loadingText, insertMessage, finishInsertion }
}

async function textForSlide(reply: string, host: HTMLElement): Promise<string> {
  // Zero-width characters and marks of the writing direction.
  const text = reply.replace(/[\u200B-\u200F\uFEFF]/g, '')
  const formulas = new Map<string, PlacedFormula>()
  const template = document.createElement('template')
  // Pictures come back in the order of the formulas, so the index links each to its TeX. The
  // made-up address, such as `formula-0`, is the key by which `fetchPictures` finds the file. A
  // formula without a picture returns undefined and gets no key.
  template.innerHTML = await renderForSlide(text, async all => {
    const pictures = await formulaImage.render(all)
    return pictures.map((picture, index) => {
      const address = `formula-${index}`
      if (picture) formulas.set(address, { ...picture, tex: all[index]! })
      return picture && address
    })
  })
  // Inside the template nothing is loaded yet.
  const pictures = await fetchPictures(template.content, formulas)
  host.replaceChildren(template.content)
  try {
    await pictures.loaded()
    // Styles are copied only after the pictures have loaded, because the copy records their
    // measured widths and heights.
    const copy = copyHtmlWithStyles(host)
    pictures.putPathsInto(copy)
    // On macOS the add-in gets a JSON tree, elsewhere HTML.
    if (bridge.platform !== 'darwin') return copy.innerHTML
    const root = copy.ownerDocument.createElement('div')
    root.append(...copy.childNodes)
    return JSON.stringify(elementTree(root))
  } finally {
    // Also runs after a failure. By now the result is a string, so neither the elements nor the
    // blob addresses are needed.
    host.replaceChildren()
    pictures.release()
  }
}
