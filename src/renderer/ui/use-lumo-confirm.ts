import {
  createVNode,
  getCurrentInstance,
  onUnmounted,
  type App,
  type Component,
  type ComponentPublicInstance,
} from 'vue'
import { currentCaller, openBox, type Box, type Caller } from './boxes'
import type { Markup } from './i18n'
import Messagebox from './messagebox.vue'

interface DialogLook {
  title?: string
  confirmText?: string
  cancelText?: string
  showCancel?: boolean
  /** A close mark in the corner. */
  showClose?: boolean
  isWarning?: boolean
  /** Enter confirms. Only for questions where confirming loses nothing. */
  enterConfirms?: boolean
  /** Confirm left, cancel right. */
  reverse?: boolean
  /** For windows whose panel stands 20 pixels inside a see-through window. */
  noshadow?: boolean
  /** "del" makes the confirm button red. */
  confirmClass?: string
  /** "cancel" gives the cancel button a blue outline. */
  cancelClass?: string
  /** Identifier of the dialog's root element. */
  id?: string
  /** Stands in place of a message, for what else there is to choose. */
  body?: Component
}

/** All texts come translated. Markup comes from `tMarkup`, so that no name can bring tags along. */
export type DialogData = DialogLook &
  ({ renderHtml?: false; message?: string } | { renderHtml: true; message: Markup })

export interface ConfirmOptions {
  data: DialogData
  confirm?: () => void
  cancel?: () => void
  /** The close mark was pressed; neither `confirm` nor `cancel` runs. */
  onClose?: () => void
}

function lumoConfirm(caller: Caller, { data, confirm, cancel, onClose }: ConfirmOptions): Box {
  // The box goes even when the callback throws: nobody could dismiss it any more.
  const answer = (callback?: () => void) => () => {
    try {
      callback?.()
    } finally {
      box.close()
    }
  }
  const content = createVNode(Messagebox, {
    data,
    onConfirm: answer(confirm),
    onCancel: answer(cancel),
    onClose: () => {
      box.close()
      onClose?.()
    },
  })
  const box = openBox(caller, 'messagebox', content)
  return box
}

/**
 * Asks the user with a modal dialog. Only its own buttons close it, or the same component's next dialog,
 * which runs no callback of the old one.
 */
export function useLumoConfirm(): (options: ConfirmOptions) => void {
  const caller = currentCaller()
  return options => void lumoConfirm(caller, options)
}

/**
 * The same for a question that means nothing any more once the component that asks has gone. If it has gone
 * already, for instance while the service was slow, nobody is asked.
 */
export function useOwnConfirm(): (options: ConfirmOptions) => void {
  const caller = getCurrentInstance()!
  return options => {
    if (!caller.isUnmounted) onUnmounted(lumoConfirm(caller, options).close, caller)
  }
}

/** Gives every component `$lumoConfirm`. */
export const lumoConfirmPlugin = {
  install(app: App): void {
    app.config.globalProperties.$lumoConfirm = function (this: ComponentPublicInstance, options) {
      lumoConfirm(this.$, options)
    }
  },
}

declare module 'vue' {
  interface ComponentCustomProperties {
    $lumoConfirm(options: ConfirmOptions): void
  }
}
