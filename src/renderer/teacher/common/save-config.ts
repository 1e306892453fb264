import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useI18n } from '@/renderer/ui/i18n'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import type { RequestOf } from '@/shared/endpoints'

/**
 * Returns a function that saves changed settings to the service. They apply here even if that fails, so the user is told
 * that they will not last.
 */
export function useSaveConfig() {
  const { t } = useI18n()
  const showFailure = useFailureToast()

  return async (config: RequestOf<'POST', '/api/v3/user/update-config'>): Promise<void> => {
    const reply = await callService('POST', API.index.update_config, config)
    if (!reply.ok) showFailure(reply, t('index.networkerr'))
  }
}
