import { provideGlobalConfig } from 'element-plus/es/components/config-provider/index.mjs'
import kitEnglish from 'element-plus/es/locale/lang/en.mjs'
import kitChinese from 'element-plus/es/locale/lang/zh-cn.mjs'
import { computed, type App } from 'vue'
import { dropStrayClicks } from './double-clicks'
import { i18n } from './i18n'
import { loadIcons } from './icons'
import { leaveKeysToInputMethod } from './input-method'
import { listenForEscape } from './use-escape'
import { lumoConfirmPlugin } from './use-lumo-confirm'
import { toastPlugin } from './use-toast'

/** What a page installs: `$lumoConfirm`, `$toast`, the icons, and the control kit in the page's language. */
export const ui = {
  install(app: App): void {
    app.use(lumoConfirmPlugin).use(toastPlugin)
    const config = computed(() => ({ locale: i18n.locale.value === 'en' ? kitEnglish : kitChinese }))
    provideGlobalConfig(config, app, true)
    // An `<icon>` loads them sooner.
    setTimeout(() => void loadIcons(), 1000)
    dropStrayClicks()
    // Before everything else that listens for keys.
    leaveKeysToInputMethod()
    listenForEscape()
  },
}
