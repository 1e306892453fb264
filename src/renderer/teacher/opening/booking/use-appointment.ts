/*
 * Holds the state of a form that books a lesson or changes a booked one, and submits it. Setup
 * runs init, which fills the form from the stored reservation, if there is one, and then loads the
 * courses; until that has succeeded canSubmit stays false. confirmSubmit turns the form into a
 * request and sorts the reply into a call of onSuccess, a mark in errorInfo, a toast or a dialog.
 * The schedule shares errorInfo, which is emptied before each request.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { provideRefusal, refusalOf } from '@/renderer/common/refusal'
import { useI18n } from '@/renderer/ui/i18n'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import type { NewClassroom } from '@/shared/endpoints/classrooms'
import { sameId } from '@/shared/records/id'
import type { BookedReservation, MeetingDetail, ReservationChange } from '@/shared/records/reservation'
import { computed, reactive, ref, watch } from 'vue'
import { fetchReservationDetail } from '../../common/lesson-lists'
import { formatFrequency, type AppointmentInfo } from '../../common/reservation-texts'
import { useCourses } from '@/renderer/features/courses/use-courses'
import { useSchedule, type ErrorMark } from './use-schedule'

/**
 * The other fields count only while checkMeeting is set; without it they stay in the form but are
 * not sent.
 */
export type MeetingInfo = Partial<MeetingDetail> & { checkMeeting?: boolean }

/**
 * A refusal with one of these codes marks a part of the form instead of showing a toast.
 */
const marksByCode: Record<number, ErrorMark> = {
  50016: 'classroom',
  50075: 'startDateEarly',
  50076: 'endDate',
  50077: 'startDateExist',
  50079: 'course',
  50083: 'maxCount',
  50091: 'limitExceeded',
}

/** With these codes the lesson is booked all the same. */
const Remark = { NOTICE: 50078, MEETING_FAILED: 50082, MEETING_CONGESTED: 50093 }

/** The booking form. `appointmentId` is that of the reservation to change, or 0. */
export function useAppointment(appointmentId: number, onSuccess: (info: AppointmentInfo) => void) {
  const { t, tMarkup, locale } = useI18n()
  const confirm = useOwnConfirm()
  const toast = useToast()
  const showFailure = useFailureToast()
  const choice = useCourses()
  const { course, classroom, courseId, classroomId } = choice
  const errorInfo = reactive(new Set<ErrorMark>())
  const schedule = useSchedule(errorInfo)
  const title = ref('')
  const meetingInfo = ref<MeetingInfo>({})
  const meetingBindId = ref('')
  const isLoaded = ref(false)
  const hasFailed = ref(false)
  const busy = ref(false)

  // A start date of 0 stands for today. Months count from 0 in a Date, hence the 1.
  function proposedTitle(startDate: number): string {
    const day = new Date(startDate || Date.now())
    return t('index.coursedate', { month: day.getMonth() + 1, date: day.getDate() })
  }
  // Blank for a stored reservation, so that clearing its title blocks submitting instead of
  // renaming the lesson.
  const titlePlaceholder = computed(() => (appointmentId ? '' : proposedTitle(schedule.startDate)))
  // A lesson that was booked with the proposed title would keep the old day in it.
  watch(
    () => schedule.startDate,
    (now, before) => title.value === proposedTitle(before) && (title.value = proposedTitle(now)),
    { flush: 'sync' },
  )
  const meetingTitlePlaceholder = computed(() =>
    classroom.value ? `${course.value?.name} - ${classroom.value.name}` : '',
  )

  watch(courseId, () => errorInfo.delete('course'))
  // These marks concern the class that was chosen before, so another choice makes them stale.
  watch(classroomId, () => {
    for (const mark of ['classroom', 'limitExceeded', 'scheduleFailed'] as const) errorInfo.delete(mark)
  })

  /** Reads the courses again and selects one that has just been created. */
  const loadCourses = (wanted: NewClassroom) => choice.loadCourses(wanted).catch(showFailure)

  async function load(): Promise<void> {
    const reservation = appointmentId ? await fetchReservationDetail(appointmentId) : undefined
    if (appointmentId && !reservation) throw new Error('The reservation is gone.')
    if (reservation) {
      // The schedule goes before the title. The watcher on the start date runs at once, and would
      // rewrite a stored title that happens to equal the proposal for the date the form began
      // with.
      schedule.applyStored(reservation)
      title.value = reservation.title
      meetingBindId.value = reservation.meetingBindId
    }
    await choice.loadCourses(reservation)
    // The picker falls back to the first class, which must not move the lesson unnoticed.
    if (reservation && course.value && !sameId(classroomId.value, reservation.classroomId)) {
      toast({ message: t('index.classroomerr'), type: 'warning' })
    }
    // Reached only if nothing above has thrown, so a form that is half filled cannot be submitted.
    isLoaded.value = true
  }

  const refusal = provideRefusal(hasFailed)
  // Can be called again after a failure. It catches what load throws, so callers look at hasFailed
  // instead of handling a rejection.
  async function init(): Promise<void> {
    hasFailed.value = false
    await load().catch((error: Error) => {
      console.error('The booking form was not loaded:', error.message)
      hasFailed.value = true
      refusal.value = refusalOf(error)
    })
  }
  void init()

  // A new booking may leave the title empty, as its placeholder counts. With checkMeeting set, a
  // meetingOpenId is required too.
  const canSubmit = computed(() => {
    const { checkMeeting, meetingOpenId } = meetingInfo.value
    const hasTitle = title.value || titlePlaceholder.value
    const isFilled = classroom.value && hasTitle && (!checkMeeting || meetingOpenId)
    return isLoaded.value && Boolean(isFilled) && schedule.isComplete()
  })

  // Call this only while canSubmit holds, which ensures that there is a classroom. Spreading a
  // false value adds nothing, so without checkMeeting the request has a blank meetingBindId and no
  // other meeting field.
  function toRequest(): ReservationChange {
    const meeting = meetingInfo.value
    return {
      reservationId: appointmentId,
      classroomId: classroom.value!.id,
      courseId: course.value!.id,
      classroomName: classroom.value!.name,
      courseName: course.value!.name,
      title: title.value || titlePlaceholder.value,
      ...schedule.toRequest(),
      meetingBindId: (meeting.checkMeeting && meeting.meetingBindId) || '',
      ...(meeting.checkMeeting && {
        meetingType: 1,
        meetingOpenId: meeting.meetingOpenId,
        meetingTopic: meeting.meetingTopic || meetingTitlePlaceholder.value,
        meetingAutoCloudRecord: meeting.meetingAutoCloudRecord ?? 'none',
        meetingIdentityAuth: meeting.meetingIdentityAuth ?? false,
      }),
    }
  }

  // The names come from the request, not from the form. With the default code of 0 no meeting
  // error is reported.
  function summary(sent: ReservationChange, booked: BookedReservation, code = 0, msg = ''): AppointmentInfo {
    const { reservationId, reservationCode, reservationUserName, meetingCode, meetingHostName, joinUrl } =
      booked
    const { startDate, startTime } = schedule
    return {
      isCreated: !appointmentId,
      courseName: sent.courseName,
      classroomName: sent.classroomName,
      startDate,
      startTime,
      ...(sent.reservationLessonType === 1 && {
        repeatFrequencyText: formatFrequency(sent.reservationCycleType, startDate, locale.value),
      }),
      reservationId,
      reservationCode,
      reservationUserName,
      ...(sent.meetingType && { meetingCode, meetingHostName, joinUrl }),
      ...(code === Remark.MEETING_FAILED && { meetingError: true, meetingErrMsg: msg }),
      ...(code === Remark.MEETING_CONGESTED && {
        meetingError: true,
        meetingErrLimitMsg: tMarkup('index.TXMeetLimitTips'),
      }),
    }
  }

  async function confirmSubmit(): Promise<void> {
    if (!canSubmit.value || busy.value) return
    // Set before the first await, so that a second press cannot send the same booking again.
    busy.value = true
    errorInfo.clear()
    const sent = toRequest()
    const reply = await callService('POST', API.index.reservation_change, sent)
    busy.value = false
    if (reply.ok) {
      // A success without data has nothing to summarise, and is shown as a failure.
      if (reply.data) onSuccess(summary(sent, reply.data))
      else errorInfo.add('scheduleFailed')
      return
    }

    const { reason, code = 0, msg = '' } = reply
    const hasRemark = Object.values(Remark).includes(code)
    const booked = reply.details as BookedReservation | null | undefined
    // The order matters. First come calls that failed without a refusal, and remarks that lack the
    // booking. Then 50075, for example, marks startDateEarly, and a code in neither table shows a
    // toast. What remains is booked: 50082 goes straight to onSuccess with meetingError and the
    // message, and 50078 to the dialog.
    if (reason !== 'refused' || (hasRemark && !booked)) errorInfo.add('scheduleFailed')
    else if (marksByCode[code]) errorInfo.add(marksByCode[code])
    else if (!hasRemark || !booked) toast({ message: msg || t('index.schedulefailed'), type: 'error' })
    else if (code !== Remark.NOTICE) onSuccess(summary(sent, booked, code, msg))
    else {
      confirm({
        data: {
          title: t('common.prompt'),
          message: msg,
          confirmText: t('common.confirm'),
          showClose: true,
          noshadow: true,
        },
        // No code is passed on, since the message has been shown in the dialog.
        confirm: () => onSuccess(summary(sent, booked)),
      })
    }
  }

  // The spread comes first, so that the loadCourses from above, which shows its failures, replaces
  // the one in choice.
  return {
    ...choice,
    loadCourses,
    errorInfo,
    schedule,
    title,
    titlePlaceholder,
    meetingInfo,
    meetingBindId,
    meetingTitlePlaceholder,
    busy,
    isLoaded,
    hasFailed,
    init,
    canSubmit,
    confirmSubmit,
  }
}
