import { useI18n, type PlainKey } from '@/renderer/ui/i18n'
import type { NewLesson } from '@/shared/endpoints/lessons'
import type { Id } from '@/shared/records/id'
import { computed, getCurrentScope, ref } from 'vue'
import { addLesson } from '../common/new-lesson'

const refusals: Partial<Record<number, PlainKey>> = {
  50016: 'index.cannotfindclass',
  50027: 'index.notinclass',
  50091: 'index.applyforpermission',
  50094: 'index.sensitive',
}

/** Creates a lesson, one request at a time, and provides the error text. It ends again if the page has been closed. */
export function useStartLesson() {
  const { t } = useI18n()
  const page = getCurrentScope()!

  const isOpening = ref(false)
  const refusal = ref<{ code?: number; msg?: string }>()
  const errorTips = computed(() => {
    if (!refusal.value) return ''
    const { code = 0, msg } = refusal.value
    const known = refusals[code]
    return known ? t(known) : msg || t('index.startlessonfailed')
  })
  /** This error comes with a link to the help page. */
  const limitExceeded = computed(() => refusal.value?.code === 50091)

  async function createLesson(lesson: NewLesson): Promise<Id | undefined> {
    isOpening.value = true
    const reply = await addLesson(lesson, () => page.active)
    isOpening.value = false
    if (!reply) return undefined
    if (reply.ok) return reply.data.lessonId
    console.error('[createLesson] exception:%s', reply.message)
    refusal.value = { code: reply.code, msg: reply.msg }
    return undefined
  }

  return { isOpening, errorTips, limitExceeded, createLesson }
}
