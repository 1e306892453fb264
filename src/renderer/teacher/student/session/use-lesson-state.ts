import { eventBus } from '@/renderer/common/event-bus'
import type { LessonSocket } from '@/renderer/features/lesson/use-lesson-socket'
import { danmuwndStates } from '@/shared/constants'
import type { IncomingMessage } from '@/shared/lesson-messages'
import { useStore } from '@/store'
import { useStudentLesson } from '../student-lesson'

/** Follows whether danmu are on, and relays the answer clock to the answering pages. */
export function useLessonState({ onMessages, onAnyMessage }: LessonSocket): void {
  const { state, dispatch } = useStore()
  const { problemMap } = useStudentLesson()

  function setDanmustatus(isOn: boolean): void {
    if (state.danmuStatus === isOn) return
    dispatch('setDanmuStatus', isOn)
    dispatch('setDanmuWindowStatus', isOn ? danmuwndStates.OPENED : danmuwndStates.CLOSED)
  }

  function receiveDanmu(danmu: IncomingMessage<'newdanmu'>): void {
    if (!danmu.isFetch) dispatch('setDanmu', danmu)
  }

  function calcLeaveTime({ problemid, now, dt, limit }: IncomingMessage<'probleminfo'>): void {
    const entry = problemMap.get(String(problemid))
    if (!entry) return
    const leaveTime = limit - (now - dt) / 1000
    entry.leaveTime = leaveTime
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
    extendtime: ({ problem }) => eventBus.emit('exercise.extendTime', { problem }),
    problemfinished: ({ prob }) => eventBus.emit('exercise.closed', { problemid: prob }),
  })
}
