/*
 * Keeps the state of a booking form and turns it into a request, or fills it from a stored
 * reservation. Watchers link the fields to the caller's `errorInfo`: changing a field removes the
 * marks it may have settled, and the end date is also checked here. `isComplete` reads both the
 * fields and those marks, so call it before `toRequest`, which checks nothing.
 */
import { formatHourMinute } from '@/renderer/common/common-utils'
import type { ReservationDetail } from '@/shared/records/reservation'
import { reactive, ref, watch } from 'vue'
import { dayOf, getRoundTime, startTimestamp } from './times'

/** What the service has refused, each shown at its field. */
export type ErrorMark =
  | 'course'
  | 'classroom'
  | 'startDateEarly'
  | 'startDateExist'
  | 'endDate'
  | 'maxCount'
  | 'limitExceeded'
  | 'scheduleFailed'

/** The service knows each by its position. */
export const frequencies = ['week', 'biweek', 'month'] as const
/**
 * Sent and read back by position as well: 'date' is 0 and 'count' is 1.
 */
const endKinds = ['date', 'count'] as const

/** When the lesson starts and how it repeats. */
export function useSchedule(errorInfo: Set<ErrorMark>) {
  const proposal = getRoundTime()
  const startDate = ref(proposal.day)
  const startTime = ref(proposal.time)
  const checkPeriodic = ref(false)
  const repeatFrequency = ref<(typeof frequencies)[number]>()
  const endRepeatKind = ref<(typeof endKinds)[number]>()
  const endDate = ref<number>()
  const endCount = ref(2)

  const clear = (...marks: ErrorMark[]) => marks.forEach(mark => errorInfo.delete(mark))
  watch([startDate, startTime], () => clear('startDateEarly', 'startDateExist', 'maxCount'))
  watch([endCount, repeatFrequency], () => clear('maxCount'))
  // The start and the switches are watched too, since each can make an unchanged end date valid or
  // invalid. The mark is removed first and set again only if the check fails.
  watch([startDate, endDate, endRepeatKind, checkPeriodic], () => {
    clear('endDate', 'maxCount')
    // Falsy for a single lesson, an end by count or an empty date, so a leftover end date raises
    // no mark.
    const lastDay = checkPeriodic.value && endRepeatKind.value === 'date' && endDate.value
    if (lastDay && lastDay <= dayOf(startDate.value)) errorInfo.add('endDate')
  })

  function applyStored(stored: ReservationDetail): void {
    startDate.value = stored.reservationStartLessonTime
    // The stored start is a full timestamp and goes into both fields, which is why the check above
    // compares with `dayOf` the start.
    startTime.value = formatHourMinute(new Date(startDate.value))
    checkPeriodic.value = stored.reservationLessonType === 1
    if (!checkPeriodic.value) return
    repeatFrequency.value = frequencies[stored.reservationCycleType]
    endRepeatKind.value = endKinds[stored.reservationEndType]
    if (endRepeatKind.value === 'date') endDate.value = stored.reservationEndLessonTime
    else endCount.value = stored.reservationFrequency
  }

  function isComplete(): boolean {
    if (!startDate.value || !startTime.value) return false
    if (!checkPeriodic.value) return true
    const hasEnd = endRepeatKind.value && (endRepeatKind.value === 'date' ? endDate.value : endCount.value)
    // 'scheduleFailed' alone doesn't block a repeated lesson, so the same values can be sent
    // again.
    return Boolean(repeatFrequency.value && hasEnd) && [...errorInfo].every(mark => mark === 'scheduleFailed')
  }

  // A choice that was never made becomes -1 and a missing end date 0, while 'biweek' becomes 1.
  const toRequest = () => ({
    reservationStartLessonTime: startTimestamp(startDate.value, startTime.value),
    reservationLessonType: checkPeriodic.value ? (1 as const) : (0 as const),
    reservationCycleType: frequencies.findIndex(each => each === repeatFrequency.value),
    reservationEndType: endKinds.findIndex(each => each === endRepeatKind.value),
    reservationFrequency: endCount.value,
    reservationEndLessonTime: endDate.value ?? 0,
  })

  // Inside `reactive` the refs are unwrapped: callers use `schedule.startDate` without `.value`,
  // and lose the link if they destructure it.
  const fields = { startDate, startTime, checkPeriodic, repeatFrequency, endRepeatKind, endDate, endCount }
  return reactive({ ...fields, applyStored, isComplete, toRequest })
}

export type Schedule = ReturnType<typeof useSchedule>
