import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import type { Id } from '@/shared/records/id'
import { createSharedComposable } from '@vueuse/core'
import { ref, watch } from 'vue'
import { useRoute } from 'vue-router'

/**
 * The board to which the class was taken. It stays there while another page lies over the board, and follows the teacher
 * back to the slides, whatever has closed the board's page.
 */
export const useClassBoard = createSharedComposable(() => {
  const { onLeave, send } = useLessonSession()
  const route = useRoute()
  const shown = ref<Id>()

  function close(): void {
    if (shown.value) send('boardclose', { boardid: shown.value, localdt: Date.now() })
    shown.value = undefined
  }
  watch([() => route.name, shown], ([name]) => name === 'teacher' && close())
  onLeave(reason => void (reason !== 'end' && close()))

  return { shown, close }
})
