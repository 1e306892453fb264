import { sleep } from '@/renderer/common/common-utils'
import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import type { Id } from '@/shared/records/id'
import type { TimelineEntry } from '@/shared/records/timeline'
import { useStore } from '@/store'
import { useStudentLesson } from '../student-lesson'
import { readEntry } from '../timeline/read-entry'
import { getSlideData } from '../timeline/slide-cards'
import type { StudentTimeline } from '../timeline/student-timeline-mixin'
import { lessonRecords } from './lesson-records'

/** After this time, the other cards no longer wait for a presentation. */
const longestWait = 3000
/** The least time between two reads of one presentation, in milliseconds. */
const refetchInterval = 500

const readEntries = (list: TimelineEntry[] = []) => list.flatMap(entry => readEntry(entry) ?? [])

/**
 * Keeps the timeline current from the socket's messages. `selectLastCard` runs when the history has been
 * built, and when a presentation starts while no card is open.
 */
export function useTimelineMessages(timeline: StudentTimeline, selectLastCard: () => void): void {
  const { state, dispatch } = useStore()
  const { lessonId, onMessages, whileInLesson, send } = useLessonSession()
  const lesson = useStudentLesson()
  const { after } = useTimers()
  const { getAllPres, getPresentation } = lessonRecords(lesson, () => lessonId.value, readLater)
  let queue = Promise.resolve()
  let hasHistory = false
  let msgid = 1

  /** A push waits for the reads that started before it, so that it finds its slide and keeps its place. */
  function inOrder(step: () => void | Promise<void>): void {
    queue = whileInLesson(queue)
      .then(step)
      .catch(error => console.error('[timeline] exception:%s', error))
  }

  const fetchTimeline = () => send('fetchtimeline', { msgid: msgid++ })

  const slow = new Set<string>()

  /**
   * The other cards wait for a slow presentation once, not again for each of its messages. Its own are completed as soon
   * as it has been read.
   */
  async function readBriefly(id: Id): Promise<void> {
    const key = String(id)
    const reading = whileInLesson(getPresentation(id))
    if (!slow.has(key)) {
      const isSlow = await Promise.race([reading.then(() => false), sleep(longestWait).then(() => true)])
      if (!isSlow) return
      slow.add(key)
    }
    void reading.then(isRead => {
      if (isRead) slow.delete(key)
      fetchTimeline()
    })
  }

  /** A presentation that was uploaded before the student came is announced by nothing but its slides. */
  async function ensureSlide(entry: TimelineEntry): Promise<void> {
    if (entry.type !== 'slide' && entry.type !== 'problem') return
    const { pres, si, sid } = entry
    const slide = getSlideData(lesson.presentationMap.get(String(pres))?.slides, si, sid)
    // An existing slide may have been made a question since.
    const isKnown = slide?.cover && (entry.type === 'slide' || slide.problem)
    if (!isKnown) await readBriefly(pres)
  }

  /** A pushed record is a timeline entry, though it may lack the fields that its op implies. */
  function push(
    record: object | undefined,
    implied: { type: TimelineEntry['type']; [field: string]: unknown },
  ) {
    const entry = record && readEntry({ ...record, ...implied })
    if (!entry) return
    inOrder(async () => {
      await ensureSlide(entry)
      timeline.addEntry(entry)
    })
  }
  const addMessage = ({ event }: { event?: object }) => push(event, { type: 'event' })
  const addCoded = (code: string, event?: object) =>
    event ? addMessage({ event }) : inOrder(() => timeline.announce(code))

  const refetches = new Map<string, { time: number; cancel?: () => void }>()

  /** Returns true, and repeats the call later, if the last one for this presentation was too recent. */
  function limitPresFetchTimes(id: Id): boolean {
    const { time = -Infinity, cancel } = refetches.get(String(id)) ?? {}
    cancel?.()
    const isEarly = performance.now() - time < refetchInterval
    const repeat = isEarly ? after(refetchInterval, () => updatePresentation(id)) : undefined
    refetches.set(String(id), { time: performance.now(), cancel: repeat })
    return isEarly
  }

  const overdue = new Set<string>()

  /** Repeats a failed read: new questions can't be answered without it. No other card waits for it. */
  async function readLater(id: Id): Promise<void> {
    if (overdue.has(String(id))) return
    overdue.add(String(id))
    let pause = 5000
    do {
      await whileInLesson(sleep(pause))
      pause = Math.min(2 * pause, 15_000)
    } while (!(await whileInLesson(getPresentation(id))))
    overdue.delete(String(id))
    fetchTimeline()
  }

  function updatePresentation(id: Id): void {
    if (limitPresFetchTimes(id)) return
    inOrder(async () => {
      await readBriefly(id)
      fetchTimeline()
    })
  }

  function onPresentationChange({ presentation }: { presentation?: Id }): void {
    if (!presentation) return
    lesson.presentationID.value = presentation
    updatePresentation(presentation)
  }

  onMessages({
    hello({ presentation, addinversion = 0, timeline: list }) {
      if (presentation) lesson.presentationID.value = presentation
      if (addinversion > 0) dispatch('student/setAddinversion', addinversion)
      const entries = readEntries(list)
      inOrder(async () => {
        if (entries.length > 0) {
          await whileInLesson(getAllPres(entries, presentation))
          if (entries.some(({ type }) => type !== 'event')) dispatch('student/setHasPPT', true)
          // What was missed during a reconnect is announced late, or a problem would go unnoticed.
          timeline.setTimeline(entries, hasHistory ? 'live' : 'list')
          after(50, fetchTimeline)
        }
        // A reconnect does not take the student off the open card.
        if (!hasHistory) selectLastCard()
        hasHistory = true
      })
    },
    fetchtimeline: ({ timeline: list }) =>
      inOrder(() => void timeline.setTimeline(readEntries(list), 'replay')),
    presentationcreated: onPresentationChange,
    presentationupdated: onPresentationChange,
    showpresentation({ presentation, timeline: list }) {
      if (presentation) lesson.presentationID.value = presentation
      inOrder(async () => {
        if (presentation && !lesson.presentationMap.has(String(presentation))) await readBriefly(presentation)
        const before = timeline.showing.value
        const hasNew = timeline.setTimeline(readEntries(list))
        const card = timeline.showing.value
        if (!lesson.openCard.value) {
          if (hasNew) selectLastCard()
          // An open card stays, because its student may be answering. Only whoever watches the slides follows.
        } else if (card && card !== before) {
          dispatch('student/setActivityNum', state.student.activityNum + 1)
          dispatch('student/setCannotbeclosedMsg', card)
        }
        dispatch('student/setHasPPT', true)
      })
    },

    // An observing teacher also gets the immediate message, which is meant for remotes.
    slidenav: ({ slide, im }) => void (im || push(slide, { type: 'slide' })),
    unlockproblem: ({ problem }) => push(problem, { type: 'problem' }),
    problemremark: ({ remark }) => push(remark, { type: 'remark' }),
    newquiz: ({ quiz }) => push(quiz, { type: 'quiz' }),
    redpacket: ({ event }) => push(event, { type: 'redpacket' }),
    updateredpacket: ({ event }) => push(event, { type: 'updateredpacket' }),
    sendpost: ({ post }) => push(post, { type: 'post' }),
    sendsproblem: ({ problem }) => push(problem, { type: 'share', cat: 'subjective' }),
    sendcapture: ({ share }) => push(share, { type: 'share', cat: 'capture' }),
    shareboard: ({ board }) => push(board, { type: 'share', cat: 'board' }),
    launchreview: ({ review }) => push(review, { type: 'review' }),
    launchgroup: ({ group, teamid }) => push(group, { type: 'group', teamid }),
    finishgroup: ({ groupid, teamid }) => inOrder(() => timeline.finishGroup(groupid, teamid)),
    cancelgroup(message) {
      addMessage(message)
      inOrder(() => timeline.cancelGroup(message.groupid))
    },
    newboard: ({ board }) => push(board, { type: 'board', action: 'new' }),
    boardclear: ({ board }) => push(board, { type: 'board', action: 'clear' }),
    touchdata: ({ draw }) => push(draw, { type: 'draw' }),

    turnondanmu: addMessage,
    turnoffdanmu: addMessage,
    showfinished: addMessage,
    quizfinished: addMessage,
    callpaused: addMessage,
    startinteractive: message => void (message.lessonid && addMessage(message)),
    endinteractive: message => void (message.lessonid && addMessage(message)),
    starttencentinteractive: message => void (message.url && addMessage(message)),
    endtencentinteractive: addMessage,
    lessonfinished({ event }) {
      // After the end, the service answers every hello with this message, without an event.
      if (state.lessonStatus !== 1) addCoded('LESSON_FINISH', event)
      dispatch('setLessonStatus', 1)
    },
  })
  lesson.onNotice(addCoded)
}
