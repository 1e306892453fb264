import { bridge } from '@/renderer/common/bridge'
import { useTimers } from '@/renderer/common/use-timers'
import type { LessonExit } from '@/renderer/features/lesson/lesson-exit'
import type { LessonHost } from '@/renderer/features/lesson/lesson-session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import type { IncomingMessage, OutgoingMessage } from '@/shared/lesson-messages'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { useRoute } from 'vue-router'

/** After a reconnect, for a colleague who has to answer. One who isn't there must not keep the class waiting. */
const longestAnswer = 5000

/**
 * Only one client presents a lesson. Decides whether it is this one, on every connect and when another teacher
 * asks to take over. The first presenter of a new lesson announces it.
 */
export function usePresenting(
  { lessonId, checkin, isMe, isTakenOver, send, socket }: LessonHost,
  { becomeStudent, exitToIndex }: LessonExit,
  checkInAgain: () => Promise<boolean>,
): void {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const confirm = useOwnConfirm()
  const toast = useToast()
  const { after } = useTimers()

  const { wakelesson } = useRoute().query
  /** The lesson has yet to be announced. */
  let isNew = Boolean(wakelesson) || state.needWakelesson?.[lessonId.value]?.wakelesson === false

  /** This client has presented the lesson, and goes on after a lost connection. */
  let hasPresented = false
  /** The last hello got no answer, for instance because its lesson token has expired. */
  let isUnanswered = false

  async function detectLesson(): Promise<void> {
    if ((!checkin.lessonToken || isUnanswered) && !(await checkInAgain())) return
    if (isNew) sayHello()
    else socket.sendMsg({ op: 'detectlesson', lessonid: lessonId.value })
  }

  function sayHello(): void {
    isUnanswered = true
    socket.sendMsg({
      op: 'hello',
      userid: checkin.identityId ?? state.user?.id ?? '',
      role: 'addin',
      auth: checkin.lessonToken ?? '',
      version: 5.3,
      call: -1,
      lessonid: lessonId.value,
      ...(isNew && { wakelesson: true }),
    })
  }

  function announce(lessonid: Id): void {
    const title = state.lesson?.title ?? ''
    send('wakelesson', { title, lessonid, clone: false })
    if (state.needWakelesson) dispatch('setNeedWakelesson')
    isNew = false
  }

  // ── Take-over requests

  let asker: Id | undefined
  /** The service may send an answer straight back to its sender. */
  const echoTime = 3000
  let answeredAt = -Infinity

  function answer(userid: Id, action: OutgoingMessage<'depriveaction'>['action']): void {
    if (sameId(asker, userid)) asker = undefined
    answeredAt = performance.now()
    socket.sendMsg({ op: 'depriveaction', role: 'addin', lessonid: lessonId.value, userid, action })
    // The other client presents from now on, so nothing more may be sent from here.
    if (action !== 'reject') socket.closews()
  }

  /** The colleague has left without an answer. */
  function withdraw(userid: Id, name: string): void {
    if (!sameId(asker, userid)) return
    asker = undefined
    // It takes the place of the question.
    confirm({ data: { message: t('teacher.deprivewithdrawn', { name }), confirmText: t('common.iknown') } })
  }

  function receiveDeprive({ userid, name = '', withdrawn }: IncomingMessage<'deprive'>): void {
    if (withdrawn) return withdraw(userid, name)
    // The same person has opened the lesson on another computer.
    if (isMe(userid)) {
      answer(userid, 'self')
      toast({ message: t('teacher.deprivedbyself'), type: 'warning', duration: 5000 })
      return void exitToIndex()
    }
    if (asker !== undefined && !sameId(asker, userid)) {
      // A colleague who presents meanwhile would have to leave the class; the other can ask again.
      if (isTakenOver.value) return answer(userid, 'reject')
      // The new question replaces the open one, whose asker still needs an answer.
      answer(asker, 'reject')
    }
    asker = userid
    // It may be minimised.
    bridge.send('show-main-window')
    confirm({
      data: {
        message: t('teacher.depriverequest', { name }),
        confirmText: t('common.agree'),
        cancelText: t('common.reject'),
        showCancel: true,
      },
      confirm: () => {
        // The colleague would never hear of it, and nobody would present.
        if (!socket.isConnected()) return toast({ message: t('index.networkerrtips'), type: 'warning' })
        answer(userid, 'agree')
        void becomeStudent(true, userid)
      },
      cancel() {
        answer(userid, 'reject')
        // Otherwise the colleague has not heard it, and the next hello brings the question back.
        if (socket.isConnected()) isTakenOver.value = false
      },
    })
  }

  socket.onOpen(detectLesson)
  socket.onMessages({
    detectlesson({ addinuid, wakeuid }) {
      // While a question is open, the service may name this client's own dead connection.
      isTakenOver.value = isMe(addinuid) ? isTakenOver.value && asker !== undefined : Boolean(addinuid)
      if (Number(wakeuid) === 0) isNew = true
      if (!addinuid || hasPresented || isMe(addinuid)) sayHello()
      else void becomeStudent()
    },
    hello({ lessonid }) {
      isUnanswered = false
      hasPresented = true
      if (isNew && lessonid) announce(lessonid)
      // A colleague who has taken over asks with the hello. Without a question, it is the colleague who is asked.
      after(longestAnswer, () => void (asker === undefined && (isTakenOver.value = false)))
    },
    deprive: receiveDeprive,
    // A resumed lesson says hello without asking who presents. If a colleague does, the service asks that
    // colleague to hand over, and a refusal leaves this client to watch.
    depriveaction({ action, userid, name = '' }) {
      if (action === 'agree' && isMe(userid)) isTakenOver.value = false
      if (performance.now() - answeredAt < echoTime || action !== 'reject' || !isMe(userid)) return
      socket.closews()
      toast({ message: t('teacher.deprivereject', { name }), type: 'info', duration: 3000 })
      return becomeStudent()
    },
  })
}
