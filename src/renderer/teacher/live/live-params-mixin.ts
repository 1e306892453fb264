/*
 * Asks the service for a live's parameters and turns failures into messages. A permission message
 * opens a dialog, while other failures go as codes into the store, where two watchers turn them
 * into toasts. Any code that sets those fields is therefore shown too. Calling it also resets the
 * device settings when the user differs from the one of the previous call.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import type { Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { liveState, type LiveParams } from '@/store/modules/live'
import { watch } from 'vue'

/** Whose device settings and background the window's store holds. */
let configOwner: Id | undefined

/** Fetches the parameters of a live, and shows the errors that are reported in them. */
export function liveParamsMixin() {
  const { state, dispatch } = useStore()
  const { t, tFamily } = useI18n()
  const ask = useOwnConfirm()
  const toast = useToast()

  if (configOwner !== state.user?.id) dispatch('live/setVarizadaConfig', liveState().varizadaConfig)
  configOwner = state.user?.id

  async function getLiveParams(): Promise<Partial<LiveParams> | undefined> {
    const boardId = Boolean(state.connectPaint?.length)
    // Watchers react only to changes, so without this the same failure twice in a row would be
    // shown once.
    dispatch('live/setLiveParams', { errorTitle: '', errorCode: '' })
    const reply = await callService('GET', API.teacher.get_live_new_params, { boardId }, { timeout: 20_000 })
    // The message may come with a success or a refusal, and wins over both.
    const message = (reply.ok ? reply.data : reply.details)?.noPermissionMessage
    if (message) {
      ask({ data: { title: t('teacher.tips'), message, showCancel: false, confirmText: t('common.iknown') } })
      return undefined
    }
    if (reply.ok) return reply.data
    console.error('getLiveParams:', reply.message)
    if (reply.reason !== 'signed-out') {
      const errors = { errorTitle: 'VARIZADA_NETWORK_TITLE', errorCode: 'VARIZADA_NETWORK_INFO' }
      dispatch('live/setLiveParams', errors)
    }
    return undefined
  }

  function toastLiveError(code: string | number | undefined): void {
    // An empty code, as after the reset, shows nothing.
    const message = code && tFamily('error', code)
    if (message) toast({ message, type: 'warning' })
  }

  // The explanation replaces the title's toast.
  watch(() => state.live.liveParams.errorTitle, toastLiveError)
  watch(() => state.live.liveParams.errorCode, toastLiveError)

  return { getLiveParams }
}
