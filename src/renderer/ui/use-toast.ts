import { createVNode, onUnmounted, type App, type ComponentPublicInstance } from 'vue'
import { closeBox, currentCaller, openBox, type Box, type Caller } from './boxes'
import Toast from './toast.vue'

export interface ToastOptions {
  message: string
  /** 1 is "success", 2 is "error"; without a type it is "info". */
  type?: '' | 0 | 'info' | 'success' | 1 | 'warning' | 'error' | 2
  /** Milliseconds. With 0 it stays until the component's next toast, or until the component unmounts. */
  duration?: number
  noicon?: boolean
}

const firstTop = 20
const gap = 8
/** Newest first. */
const shown: Box[] = []

/** The newest toast is on top; those of other components move down, so that all can be read. */
function arrange(): void {
  let top = firstTop
  for (const { element } of shown) {
    const bar = element.firstElementChild as HTMLElement
    bar.style.top = `calc(var(--toast-top, 0px) + ${top}px)`
    top += bar.offsetHeight + gap
  }
}

function toast(caller: Caller, { message, type, duration = 2000, noicon = false }: ToastOptions): void {
  let timer: number | undefined
  const content = createVNode(Toast, { message, type, noicon })
  const box = openBox(caller, 'toast', content, () => {
    window.clearTimeout(timer)
    shown.splice(shown.indexOf(box), 1)
    arrange()
  })
  shown.unshift(box)
  arrange()
  if (duration > 0) timer = window.setTimeout(box.close, duration)
  else if (caller !== window) onUnmounted(box.close, caller as Exclude<Caller, Window>)
}

/** Tells the user what happened, in a bar at the top of the window. */
export function useToast(): (options: ToastOptions) => void {
  const caller = currentCaller()
  return options => toast(caller, options)
}

/** Removes the calling component's toast before its time. */
export function useDismissToast(): () => void {
  const caller = currentCaller()
  return () => closeBox(caller, 'toast')
}

/** Gives every component `$toast`. */
export const toastPlugin = {
  install(app: App): void {
    app.config.globalProperties.$toast = function (this: ComponentPublicInstance, options) {
      toast(this.$, options)
    }
  },
}

declare module 'vue' {
  interface ComponentCustomProperties {
    $toast(options: ToastOptions): void
  }
}
