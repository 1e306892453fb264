import { bridge } from '@/renderer/common/bridge'
import type { CallResult } from '@/renderer/common/call-service'
import { untilAnswered } from '@/renderer/common/until-answered'
import { useTimers } from '@/renderer/common/use-timers'
import type { LessonCheckin } from '@/shared/endpoints/lessons'
import {
  markedOps,
  type MessageFields,
  type OutgoingMessage,
  type OutgoingOp,
} from '@/shared/lesson-messages'
import { sameId, type Id } from '@/shared/records/id'
import type { Lesson } from '@/shared/records/lesson'
import { useStore } from '@/store'
import { injectLocal, provideLocal, whenever } from '@vueuse/core'
import { onBeforeUnmount, reactive, ref, shallowRef, type InjectionKey, type Ref } from 'vue'
import { createSteps, type Step } from './steps'
import { useLessonSocket, type MessageHandlers, type SocketOptions } from './use-lesson-socket'

/**
 * - `end`: the teacher is ending the lesson; the service is told after the leave steps.
 * - `finished`: the service says that the lesson is over.
 * - `quit`: the user chose to go home while the lesson runs on.
 * - `unused`: a slide show that has begun goes on without the client, as does the lesson.
 * - `exit`: any other way out, such as a take-over, the student view or an expired sign-in.
 */
export type LeaveReason = 'end' | 'finished' | 'quit' | 'unused' | 'exit'

/**
 * What a lesson page provides to its layers, their panels and its routed pages. Call the `on…` functions during
 * `setup`; each registration ends when the calling component unmounts.
 */
export interface LessonSession {
  lessonId: Readonly<Ref<Id>>
  /** The user's role and identity in this lesson. Reactive, and empty until the check-in has succeeded. */
  checkin: Readonly<Partial<LessonCheckin>>
  /** Messages name the user by identity id or by user id. */
  isMe: (id: Id | undefined) => boolean
  /** Handles validated socket messages. Any number of components may take one op, `hello` included. */
  onMessages: (handlers: MessageHandlers) => void
  /** Sends a message to the class, with the lesson's id. While the socket is closed, most are lost. */
  send: <Op extends OutgoingOp>(op: Op, ...fields: FieldsArgument<Op>) => void
  /** Messages reach the service. */
  isConnected: () => boolean
  /** A colleague presents: one who has taken over while this client's connection was lost, and is not answered yet. */
  isTakenOver: Readonly<Ref<boolean>>
  /** The lesson is in the store and the token is this lesson's. Runs at once if that is so already. */
  onReady: (step: Step<Lesson>) => void
  /**
   * A step that must finish before the page goes; the socket is open and the store intact until then. Steps run
   * once, in the order of the layers, for at most 5 s each. A plain route change runs none: clean up on unmount.
   */
  onLeave: (step: Step<LeaveReason>) => void
  /** The service has confirmed an `end`. Runs before the store is cleared. */
  onEnded: (step: Step) => void
  /** Settles as `work` does, but never once leaving has begun, so that the code after an `await` is skipped. */
  whileInLesson: <T>(work: Promise<T>) => Promise<T>
  /** The same for a call that is made again as long as the network or the service fails. */
  untilAnswered: <Data>(call: () => Promise<CallResult<Data>>) => Promise<CallResult<Data>>
  visibleLoading: Ref<boolean>
  /** The overlay's text; empty for the default. */
  loadingMessage: Ref<string>
  /** Shows the loading overlay for at most `timeout` ms, because it covers the title bar. */
  showLoading: (timeout: number, message?: string) => void
  /** Shows the overlay for as long as the work takes, but not as a mere flash. */
  showLoadingDuring: <T>(work: Promise<T>, message: string) => Promise<T>
}

/** May be left out for an op without fields of its own. */
type FieldsArgument<Op extends OutgoingOp> =
  Record<never, never> extends MessageFields<Op> ? [MessageFields<Op>?] : [MessageFields<Op>]

const key: InjectionKey<LessonSession> = Symbol('lesson session')

export function useLessonSession(): LessonSession {
  const session = injectLocal(key)
  if (!session) throw new Error('useLessonSession() works only inside a lesson page.')
  return session
}

/** For a lesson page: provides the session, and returns it with the controls that only the page has. */
export function provideLessonSession(id: Id, options: Pick<SocketOptions, 'heartbeat'> = {}) {
  const { state, dispatch } = useStore()
  const { after } = useTimers()
  const lessonId = ref(id)
  const checkin = reactive<Partial<LessonCheckin>>({})
  const isTakenOver = ref(false)
  const socket = useLessonSocket({ ...options, lessonId, isTakenOver })
  /** Set by the page once it has read the lesson with the lesson's own token. */
  const readyLesson = shallowRef<Lesson>()
  const leaveSteps = createSteps<LeaveReason>('onLeave')
  const endedSteps = createSteps('onEnded')
  let isActive = true
  let leaving: Promise<void> | undefined

  const visibleLoading = ref(false)
  const loadingMessage = ref('')
  let cancelHide = () => {}

  const whileInLesson = <T>(work: Promise<T>) =>
    new Promise<T>((resolve, reject) => {
      work.then(
        value => isActive && resolve(value),
        error => isActive && reject(error),
      )
    })

  const isMe = (other: Id | undefined) => sameId(other, checkin.identityId) || sameId(other, state.user?.id)

  const session: LessonSession = {
    lessonId,
    checkin,
    isMe,
    isTakenOver,
    onMessages: socket.onMessages,
    send(op, ...[fields]) {
      const mark = op in markedOps && { msgid: Date.now() }
      const message = { op, lessonid: lessonId.value, ...mark, ...fields }
      dispatch('setSocketMsg', message as OutgoingMessage)
    },
    isConnected: socket.isConnected,
    onReady: step => void whenever(readyLesson, lesson => step(lesson), { immediate: true }),
    onLeave: leaveSteps.add,
    onEnded: endedSteps.add,
    whileInLesson,
    untilAnswered: call => untilAnswered(call, whileInLesson),
    visibleLoading,
    loadingMessage,
    showLoading(timeout, message = '') {
      visibleLoading.value = true
      loadingMessage.value = message
      cancelHide()
      cancelHide = after(timeout, () => (visibleLoading.value = false))
    },
    async showLoadingDuring(work, message) {
      const shownUntil = Date.now() + 2000
      session.showLoading(20_000, message)
      return work.finally(() => session.showLoading(Math.max(0, shownUntil - Date.now()), message))
    },
  }
  provideLocal(key, session)

  /** Runs the leave steps. A second way out waits for those of the first. */
  function runLeaveSteps(reason: LeaveReason): Promise<void> {
    isActive = false
    return (leaving ??= leaveSteps.run(reason))
  }

  onBeforeUnmount(() => {
    isActive = false
    dispatch('reset')
    // Once nothing of this page is in use. Without this, every lesson of a day leaves its slides in memory.
    setTimeout(() => bridge.clearCache(), 5000)
  })

  return {
    ...session,
    lessonId,
    checkin,
    isTakenOver,
    socket,
    readyLesson,
    runLeaveSteps,
    runEndedSteps: endedSteps.run,
  }
}

export type LessonHost = ReturnType<typeof provideLessonSession>
