import { indexIpc } from '@/renderer/common/index-ipc'
import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import type { IncomingMessage } from '@/shared/lesson-messages'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { useRouter } from 'vue-router'

/** An observing teacher becomes the presenter. The actions bar starts it by sending "detectlesson". */
export function useTakeOver(): void {
  const { state } = useStore()
  const { lessonId, isMe, onMessages, send } = useLessonSession()
  const { t } = useI18n()
  const { after } = useTimers()
  const router = useRouter()
  const confirm = useOwnConfirm()
  const toast = useToast()
  /** The presenter's name. */
  let addinname = ''
  let presenter: Id | undefined
  let hasAsked = false

  async function becomeAddin(): Promise<void> {
    const id = lessonId.value
    const failure = await router.replace({ name: 'teacher', query: { id, from: 'student' } })
    if (!failure) indexIpc.sendStartCourse({ lessonId: id })
  }

  function deprive(): void {
    hasAsked = true
    const name = state.user?.name ?? ''
    send('deprive', { role: 'addin', name })
  }

  function detectLesson({ addinuid, addinversion = 5, ...reply }: IncomingMessage<'detectlesson'>): void {
    if (!state.student.observerMode) return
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

  onMessages({ detectlesson: detectLesson, depriveaction: receiveDepriveaction })
}
