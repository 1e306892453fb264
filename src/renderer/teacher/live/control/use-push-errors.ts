/*
 * Turns the engine's error codes into toasts, and ends the running live when its push has failed.
 * `setPushStreamError` looks the code up in `texts`, shows the toast and hands a fatal error to
 * `endLive`, which emits `EndLive` first and the follow-up for that code afterwards.
 * `showLiveError` is a separate path that shows the engine's own message and never ends anything.
 */
import { eventBus } from '@/renderer/common/event-bus'
import { isLiving } from '@/renderer/features/live/source-config'
import { useI18n, type PlainKey } from '@/renderer/ui/i18n'
import { useLumoConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import { PushStreamError, PushStreamState, type PushState } from '@/shared/live-engine'
import { useStore } from '@/store'
import { cloneFnJSON } from '@vueuse/core'

/**
 * A code without an entry makes `setPushStreamError` return early, so leaving one out drops both
 * the toast and the end of the live.
 */
const texts: Partial<Record<PushStreamError, PlainKey>> = {
  [PushStreamError.FAILED]: 'live.ErrorGeneral',
  [PushStreamError.AUDIO_PUBLICATION]: 'live.ErrorMicrophoneDevice',
  [PushStreamError.VIDEO_PUBLICATION]: 'live.ErrorVideoDevice',
  [PushStreamError.NET_CONNECT]: 'live.ErrorNetwork',
  [PushStreamError.BAD_NAME]: 'live.ErrorPushUrl',
}

/** Errors of the engine that need no message. */
const silentErrors = [160, 161]

/** Tells the teacher of the engine's errors, and ends a live whose push has failed for good. */
export function usePushErrors() {
  const { state } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  // Its dialog must outlive the view, which goes with the live.
  const ask = useLumoConfirm()

  function endLive(errCode: PushStreamError): void {
    // Copied before `EndLive` goes out, so the params sent two seconds later still describe the
    // live that failed.
    const liveParams = cloneFnJSON(state.live.liveParams)
    eventBus.emit('LIVE_SETTING', { command: 'EndLive' })
    if (errCode === PushStreamError.BAD_NAME) return
    if (errCode === PushStreamError.FAILED) {
      const message = t('live.LiveInterruptedAbnormalTip')
      const title = t('live.LiveInterrupted')
      return ask({ data: { title, message, showCancel: false, confirmText: t('common.confirm') } })
    }
    // Of the codes in `texts`, only the network and the two publication errors get this far.
    const command = errCode === PushStreamError.NET_CONNECT ? 'NetErrorConfirm' : 'PUBLICATIONErrorConfirm'
    setTimeout(() => eventBus.emit('LIVE_SETTING', { command, val: { liveParams } }), 2000)
  }

  function setPushStreamError({ errCode, state: pushState }: PushState): void {
    const text = texts[errCode]
    if (!text) return
    const isFatal = pushState === PushStreamState.FAILED
    // While the push has not failed, a network error shows the network text; once it has, the
    // general one.
    const hasGivenUp = isFatal && errCode === PushStreamError.NET_CONNECT
    toast({ message: t(hasGivenUp ? 'live.ErrorGeneral' : text), type: 'error', duration: 3000 })
    // A start that fails has its own dialog.
    if (isFatal && isLiving()) endLive(errCode)
  }

  function showLiveError({ errCode, errMsg }: { errCode: number; errMsg: string }): void {
    if (errMsg && !silentErrors.includes(errCode)) toast({ message: errMsg, type: 'warning', duration: 3000 })
  }

  return { setPushStreamError, showLiveError }
}
