import { indexIpc } from '@/renderer/common/index-ipc'
import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import type { IncomingMessage } from '@/shared/lesson-messages'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { useRoute, useRouter } from 'vue-router'

/** A colleague's client needs some seconds to present the lesson that it was left. */
const takeOverTime = 15_000
/** Later the reply must have been lost, and the next one is to the button. */
const longestCheck = 5000

/** An observing teacher becomes the presenter. The actions bar starts it by sending "detectlesson". */
export function useTakeOver(): void {
  const { state } = useStore()
  const { lessonId, isMe, onMessages, onLeave, send } = useLessonSession()
  const { t } = useI18n()
  const { after } = useTimers()
  const router = useRouter()
  const confirm = useOwnConfirm()
  const toast = useToast()
  /** The presenter's name. */
  let addinname = ''
  let presenter: Id | undefined
  let hasAsked = false
  let checkedAt = -Infinity

  async function becomeAddin(): Promise<void> {
    const id = lessonId.value
    const failure = await router.replace({ name: 'teacher', query: { id, from: 'student' } })
    if (!failure) indexIpc.sendStartCourse({ lessonId: id })
  }

  function deprive(): void {
    hasAsked = true
    send('deprive', { role: 'addin', name: state.user?.name ?? '' })
  }

  // The presenter would agree to nobody, and the class be left without one.
  onLeave(() => {
    if (hasAsked) send('deprive', { role: 'addin', name: state.user?.name ?? '', withdrawn: true })
  })

  function detectLesson({ addinuid, addinversion = 5, ...reply }: IncomingMessage<'detectlesson'>): void {
    if (!state.student.observerMode) return
    const wasCheck = performance.now() - checkedAt < longestCheck
    checkedAt = -Infinity
    if (wasCheck && addinuid && !isMe(addinuid)) return
    addinname = reply.addinname ?? ''
    presenter = addinuid
    if (!addinuid || (isMe(addinuid) && addinversion <= 5)) return void becomeAddin()
    if (isMe(addinuid)) return deprive()
    confirm({
      data: {
        message: t('teacher.depriveteaching', { name: addinname }),
        confirmText: t('teacher.deprive'),
        cancelText: t('common.cancel'),
        showCancel: true,
      },
      confirm() {
        deprive()
        toast({ message: t('teacher.deprivewaiting', { name: addinname }), type: 'info', duration: 2000 })
      },
    })
  }

  function receiveDepriveaction({ action, name, userid }: IncomingMessage<'depriveaction'>): void {
    // The answer to somebody else's request must not make a second presenter. The service names the asker or the sender.
    const isForMe = userid === undefined || isMe(userid) || sameId(userid, presenter)
    if (!hasAsked || !action || !isForMe) return
    hasAsked = false
    if (action === 'agree' || action === 'self') {
      toast({ message: t('teacher.deprivectrl'), type: 'success', duration: 2000 })
      return void after(3000, () => void becomeAddin())
    }
    const message = t('teacher.deprivereject', { name: name || addinname })
    confirm({ data: { message, confirmText: t('common.iknown') } })
  }

  // Before the colleague could present, the connection may have been lost. The class must not stay without a teacher.
  if (useRoute().query['successor']) {
    after(takeOverTime, () => {
      checkedAt = performance.now()
      send('detectlesson')
    })
  }

  onMessages({ detectlesson: detectLesson, depriveaction: receiveDepriveaction })
}
