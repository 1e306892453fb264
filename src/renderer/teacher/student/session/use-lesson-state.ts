import { eventBus } from '@/renderer/common/event-bus'
import type { LessonSocket } from '@/renderer/features/lesson/use-lesson-socket'
import { danmuwndStates } from '@/shared/constants'
import type { IncomingMessage } from '@/shared/lesson-messages'
import type { Id } from '@/shared/records/id'
import { CardType } from '@/shared/records/student'
import { useStore } from '@/store'
import { watch } from 'vue'
import { useStudentLesson } from '../student-lesson'

/** Follows whether danmu are on, and relays the answer clock to the answering pages. */
export function useLessonState({ onMessages, onAnyMessage }: LessonSocket): void {
  const { state, dispatch } = useStore()
  const { problemMap, openCard } = useStudentLesson()

  /** An open danmu panel would cover the button that sends the answer. */
  const isAnswering = () =>
    openCard.value?.type === CardType.PROBLEM && !openCard.value.isComplete && !state.student.observerMode
  /** The panel comes back after the answer, unless the student opens or closes it meanwhile. */
  let isHeldBack = false

  function showDanmuPanel(isShown: boolean): void {
    dispatch(
      'setDanmuWindowStatus',
      isShown && !isAnswering() ? danmuwndStates.OPENED : danmuwndStates.CLOSED,
    )
    isHeldBack = isShown && isAnswering()
  }
  watch(
    () => state.danmuWindowStatus,
    () => (isHeldBack = false),
    { flush: 'sync' },
  )
  // By the card's key, as another question may follow at once.
  watch(
    () => isAnswering() && openCard.value?.key,
    () => {
      if (isHeldBack || state.danmuWindowStatus === danmuwndStates.OPENED) showDanmuPanel(true)
    },
  )

  function setDanmustatus(isOn: boolean): void {
    if (state.danmuStatus === isOn) return
    dispatch('setDanmuStatus', isOn)
    showDanmuPanel(isOn)
  }

  function receiveDanmu(danmu: IncomingMessage<'newdanmu'>): void {
    if (!danmu.isFetch) dispatch('setDanmu', danmu)
  }

  function setEnd(id: Id, { dt, limit }: { dt: number; limit: number }): void {
    const entry = problemMap.get(String(id))
    if (entry) entry.end = limit === -1 ? Infinity : dt + limit * 1000
  }

  function calcLeaveTime({ problemid, now, dt, limit }: IncomingMessage<'probleminfo'>): void {
    const entry = problemMap.get(String(problemid))
    if (!entry) return
    const leaveTime = limit - (now - dt) / 1000
    entry.leaveTime = leaveTime
    setEnd(problemid, { dt, limit })
    eventBus.emit('exercise.setTiming', { problemid, leaveTime, limit, dt })
  }

  // The teacher can put an old danmu on the class screen while danmu are off.
  onAnyMessage(message => {
    if ('danmu' in message && message.danmu && message.op !== 'showdanmu') setDanmustatus(true)
  })

  onMessages({
    // They may have been turned off while the socket was closed.
    hello: ({ danmu = false }) => setDanmustatus(danmu),
    turnondanmu: () => setDanmustatus(true),
    turnoffdanmu: () => setDanmustatus(false),
    lessonfinished: () => setDanmustatus(false),
    showfinished() {
      if (Number(state.student.addinversion) < 1.3) setDanmustatus(false)
    },
    newdanmu: receiveDanmu,

    probleminfo: calcLeaveTime,
    extendtime({ problem }) {
      setEnd(problem.prob, problem)
      eventBus.emit('exercise.extendTime', { problem })
    },
    problemfinished({ prob }) {
      setEnd(prob, { dt: 0, limit: 0 })
      eventBus.emit('exercise.closed', { problemid: prob })
    },
  })
}
