import { ID_INJECTION_KEY } from 'element-plus/es/hooks/use-id/index.mjs'
import { onBeforeUnmount, onMounted, onScopeDispose, provide, type Ref } from 'vue'
import { useEscape } from './use-escape'

/** Above the kit's own prefixes, which are below 10,000. */
let nextPrefix = 10_000

/**
 * Shows a `<dialog>` as a modal while the component is mounted. The browser traps the focus and restores it.
 * Escape calls `close`, if there is one.
 *
 * Everything outside a modal is inert and drawn below it, so the kit's pop-ups (selects, pickers, tooltips)
 * get a container inside the dialog. They need no `teleported` or `append-to`.
 */
export function useModal(dialog: Readonly<Ref<HTMLDialogElement | null>>, close = () => {}): void {
  // The kit looks its container up by this id while the children mount, before the dialog is in the document.
  const prefix = nextPrefix++
  provide(ID_INJECTION_KEY, { prefix, current: 0 })
  const popups = document.createElement('div')
  popups.id = `el-popper-container-${prefix}`
  popups.style.display = 'contents'
  document.body.append(popups)
  onScopeDispose(() => popups.remove())

  onMounted(() => {
    dialog.value?.append(popups)
    dialog.value?.showModal()
    // While its content is loading, the browser finds only the close mark for the keyboard.
    if (document.activeElement?.matches('.close-mark')) dialog.value?.focus()
  })
  onBeforeUnmount(() => dialog.value?.close())
  useEscape(close)
}
