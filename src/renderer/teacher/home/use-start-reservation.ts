/*
 * Starts a reserved lesson from the list, asking first where the start time, the creator or a
 * lesson already running calls for it. A click picks a question by phase; a confirmed question, or
 * a click that needs none, goes through `open`, which lets one sequence of requests run at a time.
 * That sequence checks the reservation's status, looks for a running lesson in the same classroom,
 * and then offers to resume that one or creates a new one. The result reaches the list through its
 * callbacks.
 */
import { API } from '@/renderer/common/api'
import { callService, unwrap, type CallFailure } from '@/renderer/common/call-service'
import { serviceNow } from '@/renderer/common/service-time'
import { useI18n } from '@/renderer/ui/i18n'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { useOwnConfirm, type DialogData } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import { Roles } from '@/shared/constants'
import type { Id } from '@/shared/records/id'
import type { Reservation } from '@/shared/records/reservation'
import { getCurrentScope, ref } from 'vue'
import type { LessonEntry } from '../common/lesson-entry'
import { fetchRunningLessons } from '../common/lesson-lists'
import { addLesson, findRunningLesson, resumedEntry, resumeQuestion } from '../common/new-lesson'

const minute = 60_000

/** A lesson far in the future can't start yet; one that is due starts immediately. */
export function startPhase(start: number, now = serviceNow()): 'early' | 'soon' | 'due' {
  // Exactly 30 minutes ahead is 'early', 29 minutes is 'soon', and exactly 5 minutes is 'due'. A
  // start that has passed gives a negative difference and is 'due' too.
  const ahead = start - now
  if (ahead >= 30 * minute) return 'early'
  return ahead > 5 * minute ? 'soon' : 'due'
}

interface List {
  enter: (lesson: LessonEntry, role: Roles) => void
  edit: (reservationId: Id) => void
  reload: () => void
}

/** Starts a scheduled lesson, after any confirmations that it needs. */
export function useStartReservation({ enter, edit, reload }: List) {
  const { t } = useI18n()
  const openDialog = useOwnConfirm()
  const toast = useToast()
  const showFailure = useFailureToast()
  // Taken during setup, because after an `await` there is no current scope to ask. Its `active`
  // turns false once the page is gone, which the later steps test before they act.
  const page = getCurrentScope()!
  /** The service is being asked. Another click does nothing meanwhile. */
  const isOpening = ref(false)

  async function open(step: (course: Reservation) => Promise<void>, course: Reservation): Promise<void> {
    // A dialog can be answered after the page has gone, so the scope is tested as well as the
    // flag.
    if (isOpening.value || !page.active) return
    isOpening.value = true
    await step(course)
    isOpening.value = false
  }

  function ask(message: string, rest: DialogData, confirm?: () => void, cancel?: () => void): void {
    // `rest` may override the defaults before it, such as the title, but `message` comes last and
    // wins.
    const data = { title: t('common.prompt'), showClose: true, noshadow: true, ...rest, message }
    openDialog({ data: data as DialogData, confirm, cancel })
  }
  const yesOrNo = () => ({
    confirmText: t('common.finishok'),
    cancelText: t('common.cancel'),
    showCancel: true,
  })
  const gotIt = () => ({ confirmText: t('common.iknown') })

  function handleStartLesson(course: Reservation): void {
    const { theUpcomingClassTime: start, theCreator, reservationUserName: name, opList, id } = course
    const phase = startPhase(start)
    if (phase === 'early' && opList.includes('Edit')) {
      const buttons = { ...gotIt(), cancelText: t('index.appointeditshort'), showCancel: true }
      // Here the cancel button carries the action and leads to editing; the confirm button has
      // none.
      ask(t('index.startearlyedit'), buttons, undefined, () => edit(id))
    } else if (phase === 'early') {
      ask(t('index.startearly'), gotIt())
    } else if (phase === 'soon') {
      // Rounded up from the current service time: 310 seconds ahead is 5.17 minutes and shows as
      // 6.
      const min = Math.ceil((start - serviceNow()) / minute)
      const whose = theCreator ? '' : t('index.startbyother', { name })
      ask(whose + t('index.startleavetime', { min }), yesOrNo(), () => open(startLesson, course))
    } else if (!theCreator) {
      ask(t('index.startbyotherques', { name }), yesOrNo(), () => open(startLesson, course))
    } else {
      void open(startLesson, course)
    }
  }

  async function startLesson(course: Reservation): Promise<void> {
    // Requested alongside the status to save a round trip. The `catch` turns a failure into a
    // plain value, so an early return below leaves no unhandled rejection.
    const runningLessons = fetchRunningLessons().catch((failure: CallFailure) => failure)
    // Somebody may have cancelled it since the list was loaded.
    const reply = await callService('GET', API.index.reserve_lesson_status, { reservationId: course.id })
    if (!reply.ok) return showFailure(reply)
    const status = reply.data?.status
    if (status === 1) return ask(t('index.appointdel'), gotIt(), reload)
    if (status !== 0) return console.error('teacher reserve_lesson_status error:', status)

    const lessons = await runningLessons
    // A value that isn't an array is the failure caught above.
    if (!Array.isArray(lessons)) return showFailure(lessons)
    const running = await findRunningLesson(lessons, course.classroomId)
    // Still inside the first `open`, so the flag stays set until the lesson has been created.
    if (!running) return confirm(course)
    openDialog({
      data: resumeQuestion(running),
      confirm: () => enter(resumedEntry(running), running.role),
      // Declining to resume creates a new lesson. `startLesson` has returned by then and the flag
      // is free again, so this needs an `open` of its own.
      cancel: () => open(confirm, course),
    })
  }

  async function confirm({ id, classroomId, courseId, title }: Reservation): Promise<void> {
    if (!page.active) return
    try {
      // `addLesson` gets a test of whether the page is still there; an empty reply ends the start
      // without a message.
      const reply = await addLesson({ classroomId, title, reservationId: id }, () => page.active)
      if (!reply) return
      const { lessonId } = unwrap(reply)
      enter({ lessonId, classroomId, courseId, wakelesson: true }, Roles.TEACHER)
    } catch (error) {
      console.error('add lesson error:', error)
      toast({ message: t('index.startlessonfailed'), type: 'warning', duration: 3000 })
    }
  }

  return { isOpening, handleStartLesson }
}
