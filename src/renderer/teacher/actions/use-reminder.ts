/*
 * Lets the teacher send the reminder from a dialog and remembers in local storage for which lesson
 * it went out. Comparing that id with the current lesson's keeps the reminder from being offered
 * again after a reload, and a lesson with another id lifts the block by itself.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useI18n } from '@/renderer/ui/i18n'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { useToast } from '@/renderer/ui/use-toast'
import { sameId } from '@/shared/records/id'
import { useStore } from '@/store'
import { useLocalStorage } from '@vueuse/core'
import { computed, ref } from 'vue'

/** The reminder on the students' phones that the lesson has begun. It is sent once per lesson. */
export function useReminder() {
  const { state, dispatch } = useStore()
  const { lessonId, whileInLesson } = useLessonSession()
  const { t } = useI18n()
  const toast = useToast()
  const showFailure = useFailureToast()
  const visibleNotify = ref(false)
  const remindedLesson = useLocalStorage('LessonNotify', '', { writeDefaults: false })
  const hasSendedNotify = computed(() => sameId(remindedLesson.value, lessonId.value))
  // Covers the time between the click and the reply, when the stored id does not yet block a
  // second request or a reopened dialog.
  let pending = false

  function handleVisibleNotify(): void {
    if (hasSendedNotify.value || pending) return
    if (!state.lesson?.informal) visibleNotify.value = true
    else toast({ message: t('teacher.TipsTestNoSuportInform'), type: 'warning', duration: 3000 })
  }

  async function handleSend(): Promise<void> {
    if (pending) return
    pending = true
    visibleNotify.value = false
    const reply = await whileInLesson(callService('POST', API.teacher.send_lesson_notify))
    pending = false
    if (!reply.ok) {
      console.error('[sendLessonNotify] exception:%s', reply.message)
      return showFailure(reply)
    }
    // Written only after a successful reply, so that a failed reminder can be tried again.
    remindedLesson.value = String(lessonId.value)
    dispatch('setMessage', t('teacher.remindersuccessfully'))
  }

  return { visibleNotify, hasSendedNotify, handleVisibleNotify, handleSend }
}
