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
  /** For windows whose panel is inset by 20 pixels in a transparent window. */
  noshadow?: boolean
  /** "del" makes the confirm button red. */
  confirmClass?: string
  /** "cancel" gives the cancel button a blue outline. */
  cancelClass?: string
  /** Identifier of the dialog's root element. */
  id?: string
  /** Rendered instead of a message, for dialogs with extra controls. */
  body?: Component
}

/** All texts are already translated. Markup must come from `tMarkup`, which escapes its values. */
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
  // Close even if the callback throws; otherwise the dialog could never be dismissed.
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
 * Opens a modal confirm dialog. Only its buttons close it, or the same component's next dialog, which runs
 * none of the old callbacks.
 */
export function useLumoConfirm(): (options: ConfirmOptions) => void {
  const caller = currentCaller()
  return options => void lumoConfirm(caller, options)
}

/**
 * Like `useLumoConfirm`, but the dialog closes when the calling component unmounts, and does not open after
 * that.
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
