import { bridge } from '@/renderer/common/bridge'
import { dispatchShared } from '@/renderer/common/dispatch-shared'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import type { NormalSet } from '@/shared/records/settings'
import { useStore } from '@/store'
import { computed, reactive } from 'vue'
import { useSaveConfig } from '../common/save-config'

/** The settings as the controls show them, and functions that save changes. */
export function useSettingChanges() {
  const { state } = useStore()
  const { t } = useI18n()
  const toast = useToast()

  // The store updates asynchronously, and the next change may need the new value sooner.
  const changed = reactive<Partial<NormalSet>>({})
  const settings = computed<NormalSet>(() => ({ ...state.normalSet, ...changed }))

  function change(changes: Partial<NormalSet>): void {
    Object.assign(changed, changes)
    void dispatchShared('setNormalSet', changes).then(() => {
      for (const key of Object.keys(changes) as (keyof NormalSet)[])
        if (changed[key] === changes[key]) delete changed[key]
    })
    void bridge.invoke('save-settings').then(isSaved => {
      if (!isSaved) toast({ message: t('index.settingnotsaved'), type: 'error' })
    })
  }

  return { settings, change, post: useSaveConfig() }
}
