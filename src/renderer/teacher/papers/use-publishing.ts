import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { cancelRequests } from '@/renderer/common/request'
import { session } from '@/renderer/common/session'
import { useI18n } from '@/renderer/ui/i18n'
import type { Paper } from '@/shared/endpoints/papers'
import { useIntervalFn } from '@vueuse/core'
import { computed, ref, shallowRef } from 'vue'

const PendStatus = { UNSENT: 0, SENDING: 1, SENT: 2, FAILED: 3 } as const
type PendStatus = (typeof PendStatus)[keyof typeof PendStatus]

const noticeSeconds = 2

/** The steps of publishing a paper: the question, the request, and a notice that closes by itself. */
export function usePublishing(onPublished: () => void) {
  const { t } = useI18n()
  /** The paper that the overlay is about; undefined while it is hidden. */
  const paper = shallowRef<Paper>()
  const pendStatus = ref<PendStatus>(PendStatus.UNSENT)
  /** The service's reason, if it gave one. */
  const failure = ref<string>()
  const countdown = ref(noticeSeconds)

  const timer = useIntervalFn(() => (countdown.value > 0 ? countdown.value-- : handleCancel()), 1000, {
    immediate: false,
  })

  function handlePublish(chosen: Paper): void {
    paper.value = chosen
  }

  async function handleConfirmPublish(): Promise<void> {
    if (!paper.value || pendStatus.value !== PendStatus.UNSENT) return
    pendStatus.value = PendStatus.SENDING
    session.isCancel = true
    const reply = await callService('POST', API.teacher.paper_publish, { paperId: paper.value.paperId })
    // The dialog may already be about another paper.
    if (!reply.ok && reply.reason === 'cancelled') return
    if (!reply.data) {
      if (!reply.ok) console.error('paper_publish:', reply.message)
      failure.value = reply.ok ? undefined : reply.msg
      pendStatus.value = PendStatus.FAILED
      return
    }
    pendStatus.value = PendStatus.SENT
    timer.resume()
    onPublished()
  }

  /** Hides the overlay, so that the next paper starts with the question again. */
  function handleCancel(): void {
    timer.pause()
    paper.value = undefined
    pendStatus.value = PendStatus.UNSENT
    countdown.value = noticeSeconds
  }

  function cancelRequest(): void {
    cancelRequests()
    handleCancel()
  }

  /** What the overlay says and offers. */
  const prompt = computed(() => {
    if (!paper.value) return undefined
    const back = { label: t('common.back'), action: handleCancel }
    if (pendStatus.value === PendStatus.UNSENT) {
      const confirm = { label: t('common.finishok'), action: handleConfirmPublish }
      return { title: `${t('teacher.confirmsendpaper')}“${paper.value.title}”`, buttons: [confirm, back] }
    }
    if (pendStatus.value === PendStatus.SENDING) {
      const cancel = { label: t('teacher.cancelsend'), action: cancelRequest }
      return { title: t('teacher.sending'), text: t('teacher.sendtip'), buttons: [cancel] }
    }
    if (pendStatus.value === PendStatus.FAILED)
      return { title: t('teacher.sendfail'), text: failure.value, buttons: [back] }
    const text = t('teacher.closeinseconds', { count: countdown.value })
    return { title: t('teacher.sendsuccess'), text, buttons: [back] }
  })

  return { prompt, handlePublish }
}
