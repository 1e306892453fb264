import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { serviceNow } from '@/renderer/common/service-time'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { i18n } from '@/renderer/ui/i18n'
import type { GlyphName } from '@/renderer/ui/icons'
import { useToast } from '@/renderer/ui/use-toast'
import { danmuwndStates } from '@/shared/constants'
import { useStore } from '@/store'
import { refAutoReset, whenever } from '@vueuse/core'
import { computed, watch } from 'vue'

export const danmuStatusText = (isOn: boolean) =>
  i18n.t('student.danmustatus', { desc: i18n.t(isOn ? 'student.open' : 'common.close') })

export function useDanmuSwitch() {
  const { state, dispatch } = useStore()
  const { lessonId, send, isConnected } = useLessonSession()
  const toast = useToast()
  const pending = refAutoReset(false, 1000)
  /** What the teacher has asked for here. */
  let wanted: boolean | undefined
  const hasNew = refAutoReset(false, 5000)
  whenever(
    () => state.danmu,
    () => (hasNew.value = true),
  )

  /** `danmuStatus` changes when the service echoes the message. */
  function handleTurnDanmu(): void {
    if (pending.value) return
    pending.value = true
    const turnsOn = (wanted = !state.danmuStatus)
    const title = danmuStatusText(turnsOn)
    send(turnsOn ? 'turnondanmu' : 'turnoffdanmu', { event: { type: 'event', title, dt: serviceNow() } })
    // Not after the echo: on a slow line the class has written by then. Without a connection danmu stay off.
    if (turnsOn && isConnected()) void cleanWordcloud()
  }

  // Not before the service has taken it: the socket may be closed.
  watch(
    () => state.danmuStatus,
    isOn => {
      if (isOn !== wanted) return
      wanted = undefined
      if (!isOn) toast({ message: danmuStatusText(false), type: 'success' })
    },
  )

  async function cleanWordcloud(): Promise<void> {
    const reply = await callService('POST', API.teacher.clean_danmu_wordcloud, { lessonId: lessonId.value })
    if (!reply.ok) console.error('[cleanWordcloud] exception:%s', reply.message)
  }

  return {
    hasNew,
    /** A new danmu is shown nowhere. */
    hasUnseen: computed(
      () => hasNew.value && !state.rollDanmu && state.danmuWindowStatus === danmuwndStates.CLOSED,
    ),
    icon: computed((): GlyphName => {
      const name = state.danmuStatus ? 'icon32-danmukai' : 'icon32-danmuguan'
      return i18n.locale.value === 'en' ? `${name}-en` : name
    }),
    handleTurnDanmu,
    openWindow: () => dispatch('setDanmuWindowStatus', danmuwndStates.OPENED),
  }
}
