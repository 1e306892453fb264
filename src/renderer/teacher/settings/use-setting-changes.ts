import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { callService } from '@/renderer/common/call-service'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import type { NormalSet, UserConfig } from '@/shared/records/settings'
import { useStore } from '@/store'
import { computed, reactive } from 'vue'

/** The settings as the controls show them, and functions that save changes. */
export function useSettingChanges() {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const toast = useToast()

  // The store updates asynchronously, and the next change may need the new value sooner.
  const changed = reactive<Partial<NormalSet>>({})
  const settings = computed<NormalSet>(() => ({ ...state.normalSet, ...changed }))

  function change(changes: Partial<NormalSet>): void {
    Object.assign(changed, changes)
    dispatch('setNormalSet', changes)
    void bridge.invoke('save-settings').then(isSaved => {
      if (!isSaved) toast({ message: t('index.settingnotsaved'), type: 'error' })
    })
  }

  /** Saves the setting to the service. It applies locally even if that fails. */
  async function post(config: UserConfig): Promise<void> {
    const reply = await callService('POST', API.index.update_config, config)
    if (reply.ok || reply.reason === 'signed-out') return
    console.error('update_config:', reply.message)
    toast({ message: t('index.networkerr'), type: 'error' })
  }

  return { settings, change, post }
}
