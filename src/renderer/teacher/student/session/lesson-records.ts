import { API } from '@/renderer/common/api'
import { callService, type CallResult } from '@/renderer/common/call-service'
import type { LessonSession } from '@/renderer/features/lesson/lesson-session'
import type { Id } from '@/shared/records/id'
import { problemIdOf, type Presentation } from '@/shared/records/presentation'
import type { TimelineEntry } from '@/shared/records/timeline'
import { markKeysOf } from '../marks'
import type { StudentLesson } from '../student-lesson'
import { failedCovers, getSlideData, sizeOf } from '../timeline/slide-data'
import { createRecordReader, type RecordReader } from './record-reader'

const config = { timeout: 10_000 }
/** How long the history waits for a record, and for its slides. */
const [longestWait, longestHistoryWait] = [3000, 10_000]

const listOf = <Item>(list: Item[] | undefined) => (Array.isArray(list) ? list : [])

/**
 * Knows what the timeline's entries refer to: the presentations, and what the student has marked, handed in and joined.
 * `onRead` runs after each read, which can change the cards.
 */
export function lessonRecords(lesson: StudentLesson, session: LessonSession, onRead: () => void) {
  const { presentationMap, problemMap, marks, quizMap, groupMap, groupReviewMap } = lesson

  const reader = <Data>(call: () => Promise<CallResult<Data>>, take: (data: Data | undefined) => void) =>
    createRecordReader(session.whileInLesson, call, data => {
      take(data)
      onRead()
    })

  const tags = reader(
    () => callService('GET', API.student.get_lesson_tag, undefined, config),
    data => markKeysOf(data).forEach(key => marks.add(key)),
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

  /** The student's answer, the time and the last good picture of a known problem stay. */
  function takeProblems({ slides = [], ...presentation }: Presentation): void {
    const { Width, Height } = sizeOf(presentation)
    for (const slide of slides) {
      if (!slide.problem) continue
      const id = String(problemIdOf(slide))
      const known = problemMap.get(id)
      const cover = (!failedCovers.has(slide.cover ?? '') && slide.cover) || known?.cover
      const problem = { ...slide.problem, result: known?.problem.result ?? slide.problem.result }
      problemMap.set(id, { ...known, ...slide, Width, Height, cover, problem })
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
        const presentation = { ...record, id, slides: listOf(record.slides) }
        takeProblems(presentation)
        presentationMap.set(key, presentation)
      },
    )
    presentations.set(key, created)
    return created
  }

  return {
    presentationChanged: (id: Id) => readerOf(id).ask(),

    /** Reads the presentation unless it is known, with the slide that is shown or asked. */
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
      const slides = new Set([...(current ? [current] : []), ...shown].map(readerOf))
      const records = [...new Set([...slides, tags, ...entries.flatMap(({ type }) => statuses[type] ?? [])])]
      for (const record of records) record.ask()
      const wait = (record: RecordReader) =>
        record.settled(slides.has(record) ? longestHistoryWait : longestWait)
      await Promise.all(records.map(wait))
    },
  }
}
