import { API } from '@/renderer/common/api'
import { callService, type CallResult } from '@/renderer/common/call-service'
import type { LessonSession } from '@/renderer/features/lesson/lesson-session'
import type { LessonTags } from '@/shared/endpoints/presentations'
import { sameId, type Id } from '@/shared/records/id'
import type { Slide } from '@/shared/records/presentation'
import type { BoardEntry } from '@/shared/records/student'
import type { TimelineEntry } from '@/shared/records/timeline'
import type { StudentLesson } from '../student-lesson'
import { newBoard } from '../timeline/board-cards'
import { getSlideData } from '../timeline/slide-cards'
import { createRecordReader, type RecordReader } from './record-reader'

const config = { timeout: 10_000 }
/** How long new cards wait for a record, and how long the history waits for its slides, which would follow out of order. */
const [longestWait, longestHistoryWait] = [3000, 10_000]

const listOf = <Item>(list: Item[] | undefined) => (Array.isArray(list) ? list : [])
const includes = (ids: Id[] | undefined, id?: Id) => listOf(ids).some(other => sameId(other, id))

/**
 * Knows what the timeline's entries refer to: the presentations, and what the student has marked, handed in and joined.
 * `onRead` runs after each read, since cards may have been built without it.
 */
export function lessonRecords(lesson: StudentLesson, session: LessonSession, onRead: () => void) {
  const { presentationMap, boardMap, quizMap, groupMap, groupReviewMap } = lesson

  const reader = <Data>(call: () => Promise<CallResult<Data>>, take: (data: Data | undefined) => void) =>
    createRecordReader(session.whileInLesson, call, data => {
      take(data)
      onRead()
    })

  let marks: LessonTags | undefined
  const tags = reader(
    () => callService('GET', API.student.get_lesson_tag, undefined, config),
    data => {
      marks = data
      for (const { slides } of presentationMap.values()) addMarks(slides)
      boardMap.forEach(markBoard)
    },
  )
  const statuses: Partial<Record<TimelineEntry['type'], RecordReader>> = {
    quiz: reader(
      () => callService('GET', API.student.get_quiz_status, undefined, config),
      status => listOf(status?.answered).forEach(quiz => quizMap.set(String(quiz), { answered: true })),
    ),
    group: reader(
      () => callService('GET', API.student.get_group_info, { lesson_id: session.lessonId.value }, config),
      info => listOf(info?.groupList).forEach(group => groupMap.set(String(group.group_id), group)),
    ),
    review: reader(
      () => callService('GET', API.student.get_review_status_list, undefined, config),
      reviews => listOf(reviews).forEach(review => groupReviewMap.set(String(review.reviewId), review)),
    ),
  }

  /** Those that the student has set since the tags were read stay. */
  function addMarks(slides: Slide[] = []): void {
    if (!marks) return
    for (const slide of slides) {
      slide.question ??= includes(marks.doubtSlideList, slide.id) ? 1 : 0
      slide.store ??= includes(marks.collectSlideList, slide.id) ? 1 : 0
    }
  }

  const presentations = new Map<string, RecordReader>()

  function readerOf(id: Id): RecordReader {
    const key = String(id)
    const existing = presentations.get(key)
    if (existing) return existing
    const created = reader(
      () => callService('GET', API.student.get_presentation, { presentation_id: id }, config),
      record => {
        if (!record) return
        const before = presentationMap.get(key)?.slides
        const slides = listOf(record.slides).map((slide, n) => {
          const { question, store } = getSlideData(before, n + 1, slide.id) ?? {}
          return { ...slide, question, store }
        })
        addMarks(slides)
        presentationMap.set(key, { ...record, id, slides })
      },
    )
    presentations.set(key, created)
    return created
  }

  function markBoard(board: BoardEntry): void {
    const { boardid, doubt, emphasis } = board
    boardMap.set(String(boardid), {
      ...board,
      doubt: doubt || includes(marks?.doubtFileSharingList, boardid),
      emphasis: emphasis || includes(marks?.collectFileSharingList, boardid),
    })
  }

  return {
    presentationChanged: (id: Id) => readerOf(id).ask(),

    /** Reads the presentation unless it is known, with the slide that is shown or asked. What is late is replayed. */
    async ensure(id: Id, shown?: TimelineEntry<'slide' | 'problem'>): Promise<void> {
      const record = readerOf(id)
      await record.settled(longestWait)
      const slides = presentationMap.get(String(id))?.slides
      const slide = shown && getSlideData(slides, shown.si, shown.sid)
      // An existing slide may have been made a question since.
      if (shown ? slide?.cover && (shown.type === 'slide' || slide.problem) : slides) return
      record.ask()
      await record.settled(longestWait)
    },

    /** Reads everything that the history needs, with the `current` presentation. */
    async readHistory(entries: TimelineEntry[], current?: Id): Promise<void> {
      const shown = entries.flatMap(entry => ('pres' in entry ? [entry.pres] : []))
      lesson.presentationID.value ||= shown[0] ?? 0
      const slides = new Set([...(current ? [current] : []), ...shown].map(readerOf))
      const records = [...new Set([...slides, tags, ...entries.flatMap(({ type }) => statuses[type] ?? [])])]
      for (const record of records) record.ask()
      const wait = (record: RecordReader) =>
        record.settled(slides.has(record) ? longestHistoryWait : longestWait)
      await Promise.all(records.map(wait))
      for (const entry of entries) {
        const isNew = entry.type === 'board' && entry.action === 'new' && !boardMap.has(String(entry.boardid))
        if (isNew) markBoard(newBoard(entry))
      }
    },
  }
}
