/*
 * Turns the socket's messages into timeline entries. A hello, a fetched timeline or a shown
 * presentation replaces the whole list, while a pushed message adds one entry through `push`. The
 * records that entries refer to are read separately, and when `lessonRecords` calls back, the
 * timeline is updated and soon fetched anew. Some messages, such as the end of a quiz or the
 * cancelling of a group, also change cards directly.
 */
import { serviceNow } from '@/renderer/common/service-time'
import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import type { Id } from '@/shared/records/id'
import type { TimelineEntry } from '@/shared/records/timeline'
import { useStore } from '@/store'
import { useStudentLesson } from '../student-lesson'
import { readEntry } from '../timeline/read-entry'
import type { StudentTimeline } from '../timeline/student-timeline-mixin'
import { lessonRecords } from './lesson-records'

/**
 * An entry that `readEntry` gives nothing for is dropped, and a missing list counts as an empty
 * one.
 */
const readEntries = (list: TimelineEntry[] = []) => list.flatMap(entry => readEntry(entry) ?? [])

/** Keeps the timeline current from the socket's messages. `selectLastCard` runs when the history has been built. */
export function useTimelineMessages(timeline: StudentTimeline, selectLastCard: () => void): void {
  const { state, dispatch } = useStore()
  const session = useLessonSession()
  const { onMessages, send } = session
  const lesson = useStudentLesson()
  const { after } = useTimers()
  const records = lessonRecords(lesson, session, () => {
    timeline.update()
    replaySoon()
  })
  // Goes up with each fetch. The handler of the reply does not look at it.
  let msgid = 1

  let cancelReplay = () => {}

  // Calls in quick succession end in one fetch: with calls at 0, 30 and 60 ms, the first two are
  // cancelled and the request goes out at about 110 ms.
  function replaySoon(): void {
    cancelReplay()
    cancelReplay = after(50, () => send('fetchtimeline', { msgid: msgid++ }))
  }

  /** A pushed record is a timeline entry, though it may lack the fields that its op implies. */
  function push(
    record: object | undefined,
    implied: { type: TimelineEntry['type']; [field: string]: unknown },
  ) {
    // The implied fields are spread last, so they win over fields of the same name in the record.
    const entry = record && readEntry({ ...record, ...implied })
    if (!entry) return
    // Not awaited: the entry is added at once, even if its presentation is still being read.
    if (entry.type === 'slide' || entry.type === 'problem') void records.ensure(entry.pres, entry)
    timeline.addEntry(entry)
  }
  const addMessage = ({ event }: { event?: object }) => push(event, { type: 'event' })
  // With an event it becomes an ordinary entry. Without one there is no record to add, so the code
  // alone is announced.
  const addCoded = (code: string, event?: object) => (event ? addMessage({ event }) : timeline.announce(code))

  const onPresentationChange = ({ presentation }: { presentation?: Id }) =>
    void (presentation && records.presentationChanged(presentation))

  onMessages({
    // The order matters: the timeline is set first, then the records it needs are awaited, and
    // only then may `begin` lead to the selection of the last card.
    async hello({ presentation, addinversion = 0, timeline: list }) {
      if (addinversion > 0) dispatch('student/setAddinversion', addinversion)
      const entries = readEntries(list)
      timeline.setTimeline(entries)
      await records.readHistory(entries, presentation)
      // A reconnect does not take the student off the open card.
      if (timeline.begin()) selectLastCard()
    },
    // The answer to `replaySoon`. It replaces the list rather than adding to it.
    fetchtimeline: ({ timeline: list }) => timeline.setTimeline(readEntries(list)),
    presentationcreated: onPresentationChange,
    presentationupdated: onPresentationChange,
    showpresentation({ presentation, timeline: list }) {
      if (presentation) void records.ensure(presentation)
      timeline.setTimeline(readEntries(list))
      dispatch('student/setHasPPT', true)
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
    // `teamid` stands beside the group in the message, so it is handed over as an implied field.
    launchgroup: ({ group, teamid }) => push(group, { type: 'group', teamid }),
    finishgroup: ({ groupid, teamid }) => timeline.finishGroup(groupid, teamid),
    cancelgroup(message) {
      addMessage(message)
      timeline.cancelGroup(message.groupid)
    },
    newboard: ({ board }) => push(board, { type: 'board', action: 'new' }),
    boardnav: ({ board }) => push(board, { type: 'board', action: 'nav' }),
    // The message itself is the record here. Its own fields are spread over the defaults, so board
    // 0 and the current service time only fill in for fields it lacks.
    boardclose: board => push({ boardid: 0, dt: serviceNow(), ...board }, { type: 'board', action: 'close' }),
    boardclear: ({ board }) => push(board, { type: 'board', action: 'clear' }),
    touchdata: ({ draw }) => push(draw, { type: 'draw' }),

    turnondanmu: addMessage,
    turnoffdanmu: addMessage,
    showfinished: addMessage,
    quizfinished(message) {
      addMessage(message)
      timeline.finishPaper(message.quizid)
    },
    callpaused: addMessage,
    // Without a `lessonid` the message leaves no entry.
    startinteractive: message => void (message.lessonid && addMessage(message)),
    endinteractive: message => void (message.lessonid && addMessage(message)),
    starttencentinteractive: message => void (message.url && addMessage(message)),
    endtencentinteractive: addMessage,
    lessonfinished({ event }) {
      // After the end, the service answers every hello with this message, without an event.
      if (state.lessonStatus !== 1) addCoded('LESSON_FINISH', event)
      // Set after the test above, or even the first end would go unannounced. Repeated messages
      // then add nothing.
      dispatch('setLessonStatus', 1)
    },
  })
  // Notices raised by the lesson itself take the same path as an end without an event.
  lesson.onNotice(addCoded)
}
