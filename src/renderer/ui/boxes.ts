import { getCurrentInstance, render, type ComponentInternalInstance, type VNode } from 'vue'

/** A dialog or toast on the page. */
export interface Box {
  readonly element: HTMLElement
  /** Closing a second time does nothing. */
  close(): void
}

/** A caller's latest box of each kind, which its next one replaces. */
interface HandleBar {
  messagebox?: Box
  toast?: Box
}

/** A component, or the window for code outside components. Callers never close each other's boxes. */
export type Caller = ComponentInternalInstance | Window

const handleBars = new WeakMap<Caller, HandleBar>()

export const currentCaller = (): Caller => getCurrentInstance() ?? window

export const closeBox = (caller: Caller, kind: keyof HandleBar): void =>
  handleBars.get(caller)?.[kind]?.close()

/** Appends the content to the page's root element, replacing the caller's last box of that kind. */
export function openBox(caller: Caller, kind: keyof HandleBar, content: VNode, cleanUp?: () => void): Box {
  const handleBar = handleBars.get(caller) ?? {}
  handleBars.set(caller, handleBar)
  handleBar[kind]?.close()

  const element = document.createElement('div')
  const root = document.getElementById('app') ?? document.body
  root.append(element)
  let closed = false
  const box: Box = {
    element,
    close() {
      if (closed) return
      closed = true
      try {
        render(null, element)
      } catch (error) {
        console.error('[close-box] exception:', error)
      }
      element.remove()
      cleanUp?.()
    },
  }
  handleBar[kind] = box
  render(content, element)
  return box
}
