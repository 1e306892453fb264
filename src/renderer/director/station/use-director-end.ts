import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { callService } from '@/renderer/common/call-service'
import { sleep } from '@/renderer/common/common-utils'
import { useTimers } from '@/renderer/common/use-timers'
import { useI18n } from '@/renderer/ui/i18n'
import { useQuestion } from '@/renderer/ui/use-question'
import { onScopeDispose, ref } from 'vue'
import { useUnendedQuestion } from '../common/use-unended-question'
import type { RecordControls } from './use-record-controls'

/** Time for the lesson window to hand over the end of a recording before it is closed. */
const closeDelay = 5000
/** On a busy computer that can take longer. */
const longestHandOver = 30_000
const overlayTimeout = 5000
const retryDelay = 1000

/** Ends the director lesson, by the button or when the teacher closes the window. */
export function useDirectorEnd(liveCasterId: number, recording: RecordControls) {
  const { after } = useTimers()
  const { t } = useI18n()
  const ask = useQuestion('common.confirm')
  const askUnended = useUnendedQuestion()
  const isClosing = ref(false)
  const visibleLoading = ref(false)
  let hasEnded = false

  function handleEndDirector(): void {
    if (!isClosing.value) ask(t('director.enddirectortip'), () => void finishedLesson())
  }

  async function finishedLesson(): Promise<void> {
    isClosing.value = visibleLoading.value = true
    let isSaving = true
    after(overlayTimeout, () => (visibleLoading.value = isClosing.value && (!hasEnded || isSaving)))
    const stopping = recording.stopRecording(true).finally(() => (isSaving = false))
    await endLesson()
    if (recording.isRecording.value) await sleep(closeDelay)
    const outcome = await Promise.race([stopping, sleep(longestHandOver)])
    if (outcome !== 'not saved') return closeDirector()
    // The teacher may stay, to make room and save the rest.
    isClosing.value = visibleLoading.value = recording.isRecording.value = false
    ask(t('director.CloseUnsaved'), closeDirector)
  }

  /** Resolves when the lesson has ended, or when the teacher closes the director although it may not have. */
  async function endLesson(): Promise<void> {
    for (const delay of [0, retryDelay]) {
      if (hasEnded) return
      await sleep(delay)
      const reply = await callService(
        'POST',
        API.director.end_director,
        { liveCasterId },
        { timeout: 10_000 },
      )
      hasEnded = reply.ok
      if (!reply.ok) console.error('end director fail', reply)
    }
    if (hasEnded) return
    await new Promise<void>(resolve => askUnended(() => resolve(endLesson()), resolve))
  }

  function closeDirector(): void {
    recording.visibleTranscodingTips.value = false
    bridge.send('close-director')
  }

  onScopeDispose(bridge.on('check-close', handleEndDirector))

  return { isClosing, visibleLoading, handleEndDirector }
}
