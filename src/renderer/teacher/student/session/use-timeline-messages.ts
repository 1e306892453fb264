import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import type { Id } from '@/shared/records/id'
import { CardType } from '@/shared/records/student'
import type { TimelineEntry } from '@/shared/records/timeline'
import { useStore } from '@/store'
import { useStudentLesson } from '../student-lesson'
import { readEntry } from '../timeline/read-entry'
import type { StudentTimeline } from '../timeline/student-timeline-mixin'
import { lessonRecords } from './lesson-records'

const readEntries = (list: TimelineEntry[] = []) => list.flatMap(entry => readEntry(entry) ?? [])

/**
 * Keeps the timeline current from the socket's messages. `selectLastCard` runs when the history has been
 * built, and when a presentation starts while no card is open.
 */
export function useTimelineMessages(timeline: StudentTimeline, selectLastCard: () => void): void {
  const { state, dispatch } = useStore()
  const session = useLessonSession()
  const { onMessages, whileInLesson, send } = session
  const lesson = useStudentLesson()
  const { after } = useTimers()
  const records = lessonRecords(lesson, session, replaySoon)
  let queue = Promise.resolve()
  let hasHistory = false
  let msgid = 1

  /** A push waits for the reads that started before it, so that it finds its slide and keeps its place. */
  function inOrder(step: () => void | Promise<void>): void {
    queue = whileInLesson(queue)
      .then(step)
      .catch(error => console.error('[timeline] exception:%s', error))
  }

  let cancelReplay = () => {}

  /** Completes the cards that were built without a record that has been read since. */
  function replaySoon(): void {
    cancelReplay()
    cancelReplay = after(50, () => send('fetchtimeline', { msgid: msgid++ }))
  }

  /** A pushed record is a timeline entry, though it may lack the fields that its op implies. */
  function push(
    record: object | undefined,
    implied: { type: TimelineEntry['type']; [field: string]: unknown },
  ) {
    const entry = record && readEntry({ ...record, ...implied })
    if (!entry) return
    inOrder(async () => {
      if (entry.type === 'slide' || entry.type === 'problem') await records.ensure(entry.pres, entry)
      timeline.addEntry(entry)
    })
  }
  const addMessage = ({ event }: { event?: object }) => push(event, { type: 'event' })
  const addCoded = (code: string, event?: object) =>
    event ? addMessage({ event }) : inOrder(() => timeline.announce(code))

  function onPresentationChange({ presentation }: { presentation?: Id }): void {
    if (!presentation) return
    lesson.presentationID.value = presentation
    records.presentationChanged(presentation)
  }

  onMessages({
    hello({ presentation, addinversion = 0, timeline: list }) {
      if (presentation) lesson.presentationID.value = presentation
      if (addinversion > 0) dispatch('student/setAddinversion', addinversion)
      const entries = readEntries(list)
      inOrder(async () => {
        if (entries.length > 0) {
          await records.readHistory(entries, presentation)
          if (entries.some(({ type }) => type !== 'event')) dispatch('student/setHasPPT', true)
          // What was missed during a reconnect is announced late, or a problem would go unnoticed.
          timeline.setTimeline(entries, hasHistory ? 'live' : 'list')
          replaySoon()
        }
        // A reconnect does not take the student off the open card.
        if (!hasHistory) selectLastCard()
        hasHistory = true
      })
    },
    fetchtimeline({ timeline: list, msgid }) {
      // 0: the socket only wanted to hear something.
      if (msgid !== 0) inOrder(() => void timeline.setTimeline(readEntries(list), 'replay'))
    },
    presentationcreated: onPresentationChange,
    presentationupdated: onPresentationChange,
    showpresentation({ presentation, timeline: list }) {
      if (presentation) lesson.presentationID.value = presentation
      inOrder(async () => {
        if (presentation) await records.ensure(presentation)
        const before = timeline.showing.value
        const hasNew = timeline.setTimeline(readEntries(list))
        const card = timeline.showing.value
        if (!lesson.openCard.value) {
          if (hasNew) selectLastCard()
          // An open card stays, because its student may be answering. Only whoever watches the slides follows.
        } else if (card && card !== before) {
          dispatch('student/setActivityNum', state.student.activityNum + 1)
          if (card.type === CardType.PROBLEM)
            dispatch('student/updateCard', { key: card.key, changes: { isUnseen: true } })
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
    boardnav: ({ board }) => push(board, { type: 'board', action: 'nav' }),
    boardclose: () => inOrder(timeline.closeBoard),
    boardclear: ({ board }) => push(board, { type: 'board', action: 'clear' }),
    touchdata: ({ draw }) => push(draw, { type: 'draw' }),

    turnondanmu: addMessage,
    turnoffdanmu: addMessage,
    showfinished: addMessage,
    quizfinished(message) {
      addMessage(message)
      inOrder(() => timeline.finishPaper(message.quizid))
    },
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
