/*
 * Counts down to a deadline kept on the phone's own clock. Reports from the service set the
 * deadline, a timer refreshes the current time four times a second, and the computed result is
 * their difference in whole seconds, never below zero.
 */
import { useIntervalFn } from '@vueuse/core'
import { computed, ref } from 'vue'
import { sameId, type Id } from '@/shared/records/id'
import type { TimingReport } from '@/shared/records/problem'
import { useLesson } from '../lesson'

/** The seconds left to answer: infinite without a limit, and until the service has told. */
export function useSecondsLeft(problemid: Id) {
  const { entered, send, onMessages } = useLesson()
  const time = ref(Date.now())
  useIntervalFn(() => (time.value = Date.now()), 250)
  const deadline = ref(Infinity)

  function follow(id: Id, { now, dt, limit }: TimingReport): void {
    // Only differences of service times count, so a wrong phone clock does no harm. With dt 10000,
    // now 25000 and limit 60, the deadline is 45 seconds from now.
    if (sameId(id, problemid)) deadline.value = limit === -1 ? Infinity : Date.now() + dt + limit * 1000 - now
  }

  const ask = () => send({ op: 'probleminfo', lessonid: entered.lessonId, problemid, msgid: 1 })
  // Sends nothing while the socket is not open; the `hello` handler then asks once it is.
  ask()
  onMessages({
    hello: ask,
    probleminfo: report => follow(report.problemid, report),
    extendtime: ({ problem }) => follow(problem.prob, problem),
    problemfinished: ({ prob }) => sameId(prob, problemid) && (deadline.value = 0),
  })

  return computed(() => Math.max(0, Math.round((deadline.value - time.value) / 1000)))
}
