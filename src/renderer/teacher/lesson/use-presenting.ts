import type { LessonCheckin } from '@/renderer/common/lesson/lesson-calls'
import type { LessonSocket } from '@/renderer/common/lesson/use-lesson-socket'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import type { IncomingMessage, OutgoingMessage } from '@/shared/lesson-messages'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import type { Ref } from 'vue'
import { useRoute } from 'vue-router'

interface Page {
  lessonId: Readonly<Ref<Id>>
  /** What the check-in has told. */
  entry: Readonly<Partial<LessonCheckin>>
  socket: LessonSocket
  becomeStudent: (agreed?: boolean) => Promise<void>
  exitToIndex: () => Promise<void>
  checkInAgain: () => Promise<boolean>
}

/**
 * A lesson is presented by one client. This settles whether by this one: whenever it connects, and when another
 * teacher asks for the lesson. The first who presents a new lesson announces it.
 */
export function usePresenting({ lessonId, entry, socket, checkInAgain, becomeStudent, exitToIndex }: Page) {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const confirm = useOwnConfirm()

  const { wakelesson } = useRoute().query
  /** The lesson has yet to be announced. */
  let isNew = Boolean(wakelesson) || state.needWakelesson?.[lessonId.value]?.wakelesson === false

  const isMe = (id: Id) => sameId(id, entry.identityId) || sameId(id, state.user?.id)

  /** The last hello has no answer, as when its check-in does not count any more. */
  let isUnanswered = false

  async function detectLesson(): Promise<void> {
    if ((!entry.lessonToken || isUnanswered) && !(await checkInAgain())) return
    if (isNew) sayHello()
    else socket.sendMsg({ op: 'detectlesson', lessonid: lessonId.value })
  }

  function sayHello(): void {
    isUnanswered = true
    socket.sendMsg({
      op: 'hello',
      userid: entry.identityId ?? state.user?.id ?? '',
      role: 'addin',
      auth: entry.lessonToken ?? '',
      version: 5.3,
      call: -1,
      lessonid: lessonId.value,
      ...(isNew && { wakelesson: true }),
    })
  }

  function announce(lessonid: Id): void {
    const title = state.lesson?.title ?? ''
    dispatch('setSocketMsg', { op: 'wakelesson', title, lessonid, clone: false })
    if (state.needWakelesson) dispatch('setNeedWakelesson')
    isNew = false
  }

  // ── Another teacher asks for the lesson

  let asker: Id | undefined

  function answer(userid: Id, action: OutgoingMessage<'depriveaction'>['action']): void {
    asker = undefined
    socket.sendMsg({ op: 'depriveaction', role: 'addin', lessonid: lessonId.value, userid, action })
    // Not one more word from here: from now on the other client speaks for the lesson.
    if (action !== 'reject') socket.closews()
  }

  function receiveDeprive({ userid, name }: IncomingMessage<'deprive'>): void {
    // The same person has opened the lesson on another computer.
    if (isMe(userid)) {
      answer(userid, 'self')
      return void exitToIndex()
    }
    // A new question takes the place of the old one on the screen.
    if (asker !== undefined && !sameId(asker, userid)) answer(asker, 'reject')
    asker = userid
    confirm({
      data: {
        message: t('teacher.depriverequest', { name }),
        confirmText: t('common.agree'),
        cancelText: t('common.reject'),
        showCancel: true,
      },
      confirm: () => {
        answer(userid, 'agree')
        void becomeStudent(true)
      },
      cancel: () => answer(userid, 'reject'),
    })
  }

  socket.onMessages({
    detectlesson({ addinuid, wakeuid }) {
      if (Number(wakeuid) === 0) isNew = true
      if (!addinuid || isMe(addinuid)) sayHello()
      else void becomeStudent()
    },
    hello({ lessonid }) {
      isUnanswered = false
      if (isNew && lessonid) announce(lessonid)
    },
    deprive: receiveDeprive,
    depriveaction() {}, // for whoever asked
  })

  return { detectLesson }
}
