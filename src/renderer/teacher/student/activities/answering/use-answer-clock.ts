import { formatCountdown } from '@/renderer/common/common-utils'
import { eventBus } from '@/renderer/common/event-bus'
import { serviceNow } from '@/renderer/common/service-time'
import { useTimers } from '@/renderer/common/use-timers'
import { useI18n } from '@/renderer/ui/i18n'
import type { IncomingMessage } from '@/shared/lesson-messages'
import { sameId, type Id } from '@/shared/records/id'
import { computed, onScopeDispose, reactive, ref, watchEffect, type Ref } from 'vue'
import type { ClockState } from './clock-state'

type Extension = IncomingMessage<'extendtime'>['problem']

/** Seconds left, and in all, since `dt`. */
type Timing = Record<'leaveTime' | 'limit' | 'dt', number>

const warningSeconds = 10
const noticeDuration = 3000

/**
 * The time left to answer one problem. `onMoreTime` runs when the service says that there is time, and `askForTiming` when only
 * the service knows the time that is left.
 */
export function useAnswerClock(
  problemID: Id | undefined,
  limit: number,
  answer: Record<'isTaken' | 'isComplete', Readonly<Ref<boolean>>>,
  onMoreTime: () => void,
  askForTiming: () => void,
) {
  const { t } = useI18n()
  const { after } = useTimers()
  /** Seconds left at the last tick or report. */
  const leaveTime = ref<number>()
  /** Seconds added by the last extension. */
  const extension = ref(0)
  /** When the time is over, by the service's clock. */
  let end = Infinity
  let timer: ReturnType<typeof setTimeout> | undefined
  let cancelNotice = () => {}

  const clock: ClockState = reactive({
    limit,
    timeOver: false,
    hasNewExtendTime: false,
    ...answer,
    warning: computed((): boolean => !clock.timeOver && (leaveTime.value ?? Infinity) <= warningSeconds),
    sLeaveTime: computed((): string => {
      if (clock.isComplete) return t(clock.isTaken ? 'student.done' : 'student.besending')
      if (clock.timeOver) return t('student.receivertimeout')
      return leaveTime.value ? formatCountdown(leaveTime.value) : '--:--'
    }),
    sExtendTimeMsg: computed(() => {
      const seconds = extension.value
      if (seconds === -1) return t('student.notimelimit')
      const minutes = Math.floor(seconds / 60)
      return minutes > 0 ? t('student.extendmin', { minutes }) : t('student.extendsec', { seconds })
    }),
  })

  const endTiming = () => clearTimeout(timer)

  function setTiming(seconds: number): void {
    endTiming()
    clock.timeOver = seconds <= 0
    if (clock.timeOver) return
    // By the wall clock, because ticks are skipped while the computer sleeps.
    const deadline = Date.now() + seconds * 1000
    const update = () => (leaveTime.value = Math.max(0, Math.ceil((deadline - Date.now()) / 1000)))
    function awaitTick(): void {
      // On the full second, so that the last tick is not late.
      const wait = (deadline - Date.now()) % 1000 || 1000
      timer = setTimeout(tick, wait, Date.now() + wait)
    }
    function tick(due: number): void {
      // The computer's clock was set, or it has slept.
      if (Math.abs(Date.now() - due) > 5000) askForTiming()
      if (update() === 0) setTiming(0)
      else awaitTick()
    }
    update()
    awaitTick()
  }

  function liftLimit(): void {
    endTiming()
    end = Infinity
    Object.assign(clock, { limit: -1, timeOver: false })
    onMoreTime()
  }

  function setProblemStatus({ leaveTime, limit, dt }: Timing): void {
    if (limit === -1) return liftLimit()
    if (limit === 0) return setTiming(0)
    clock.limit = limit
    end = dt + limit * 1000
    setTiming(leaveTime)
    if (!clock.timeOver) onMoreTime()
  }

  function extendTime({ extend = 0, limit, now, dt }: Extension): void {
    extension.value = extend
    clock.hasNewExtendTime = true
    cancelNotice()
    cancelNotice = after(noticeDuration, () => (clock.hasNewExtendTime = false))
    if (extend === -1 || limit === -1) return liftLimit()
    setProblemStatus({ limit, leaveTime: limit - (now - dt) / 1000, dt })
  }

  const closedProblem = () => setTiming(0)

  // The time may run out while the answer is under way.
  watchEffect(() => {
    if (!answer.isComplete.value) return
    endTiming()
    clock.timeOver = false
  })

  const concerns = (id: Id) => sameId(id, problemID) && !clock.isComplete
  const subscriptions = [
    eventBus.on('exercise.setTiming', status => concerns(status.problemid) && setProblemStatus(status)),
    eventBus.on('exercise.extendTime', ({ problem }) => concerns(problem.prob) && extendTime(problem)),
    eventBus.on('exercise.closed', ({ problemid }) => concerns(problemid) && closedProblem()),
  ]
  onScopeDispose(() => {
    endTiming()
    for (const unsubscribe of subscriptions) unsubscribe()
  })

  /** The time of an answer that is given now, or undefined if the time is over. The clocks may differ a little. */
  const answerTime = () => (clock.timeOver ? undefined : Math.min(serviceNow(), end - 1))

  return { clock, endTiming, answerTime }
}
