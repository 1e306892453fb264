/** Reads what the timeline's entries refer to. Whatever can't be read is logged and counts as empty. */
import { API } from '@/renderer/common/api'
import { callService, type CallResult } from '@/renderer/common/call-service'
import { sleep } from '@/renderer/common/common-utils'
import type { LessonTags } from '@/shared/endpoints/presentations'
import { sameId, type Id } from '@/shared/records/id'
import type { Slide } from '@/shared/records/presentation'
import type { TimelineEntry } from '@/shared/records/timeline'
import type { StudentLesson } from '../student-lesson'
import { newBoard } from '../timeline/board-cards'
import { getSlideData } from '../timeline/slide-cards'

/** New cards wait for these requests. */
const config = { timeout: 10_000 }

async function dataOf<Data>(name: string, call: Promise<CallResult<Data>>): Promise<Data | undefined> {
  const reply = await call
  if (!reply.ok) console.error(`[${name}] exception:%s`, reply.message)
  return reply.data
}

const listOf = <Item>(list: Item[] | undefined) => (Array.isArray(list) ? list : [])
const includes = (ids: Id[] | undefined, id?: Id) => listOf(ids).some(other => sameId(other, id))

/** `readLater` is called for a presentation that can't be read now. */
export function lessonRecords(lesson: StudentLesson, lessonId: () => Id, readLater: (id: Id) => void) {
  const { presentationMap, boardMap, quizMap, groupMap, groupReviewMap } = lesson
  let tags: LessonTags | undefined

  async function getLessonTags(): Promise<void> {
    tags = await dataOf('getLessonTags', callService('GET', API.student.get_lesson_tag, undefined, config))
  }

  async function getQuizStatus(): Promise<void> {
    const call = callService('GET', API.student.get_quiz_status, undefined, config)
    const status = await dataOf('getQuizStatus', call)
    for (const quiz of listOf(status?.answered)) quizMap.set(String(quiz), { answered: true })
  }

  async function getGroupStatus(): Promise<void> {
    const call = callService('GET', API.student.get_group_info, { lesson_id: lessonId() }, config)
    const info = await dataOf('getGroupStatus', call)
    for (const group of listOf(info?.groupList)) groupMap.set(String(group.group_id), group)
  }

  async function getReviewStatus(): Promise<void> {
    const call = callService('GET', API.student.get_review_status_list, undefined, config)
    const reviews = await dataOf('getReviewStatus', call)
    for (const review of listOf(reviews)) groupReviewMap.set(String(review.reviewId), review)
  }

  /** The marks that the student has set since the tags were read survive. */
  function withMarks(slide: Slide, position: number, before?: Slide[]): Slide {
    const old = getSlideData(before, position + 1, slide.id)
    // Unknown until the tags could be read.
    const markIn = (ids: Id[] | undefined) => tags && (includes(ids, slide.id) ? 1 : 0)
    return {
      ...slide,
      question: old?.question ?? markIn(tags?.doubtSlideList),
      store: old?.store ?? markIn(tags?.collectSlideList),
    }
  }

  /** Without the presentation its problems can't be answered, and it is next asked for only at another slide. */
  async function readPresentation(id: Id) {
    const read = () => callService('GET', API.student.get_presentation, { presentation_id: id }, config)
    let reply = await read()
    for (const delay of [1000, 3000]) {
      if (reply.ok || !reply.isTemporary || presentationMap.has(String(id))) break
      await sleep(delay)
      reply = await read()
    }
    return reply
  }

  let reads = 0
  /** The read that each presentation's copy is from. A slow reply must not replace a newer one. */
  const latest = new Map<string, number>()

  /** A failed read leaves the earlier copy. Resolves to whether the service has answered. */
  async function getPresentation(id: Id): Promise<boolean> {
    const read = ++reads
    const reply = await readPresentation(id)
    if (!reply.ok) {
      console.error('[getPresentation] exception:%s', reply.message)
      if (reply.isTemporary) readLater(id)
      return !reply.isTemporary
    }
    if (!tags) await getLessonTags() // the service may have failed before
    if (read < (latest.get(String(id)) ?? 0)) return true
    latest.set(String(id), read)
    const record = reply.data as typeof reply.data | undefined
    if (!record) return true
    const before = presentationMap.get(String(id))?.slides
    const slides = listOf(record.slides).map((slide, n) => withMarks(slide, n, before))
    presentationMap.set(String(id), { ...record, id, slides })
    return true
  }

  function formatBoard(entry: TimelineEntry<'board'>): void {
    const { boardid, action } = entry
    if (action !== 'new' || boardMap.has(String(boardid))) return
    boardMap.set(String(boardid), {
      ...newBoard(entry),
      doubt: includes(tags?.doubtFileSharingList, boardid),
      emphasis: includes(tags?.collectFileSharingList, boardid),
    })
  }

  /** Reads everything that the history needs, with the `current` presentation. */
  async function getAllPres(entries: TimelineEntry[], current?: Id): Promise<void> {
    await getLessonTags()
    const presentations = new Set(current ? [String(current)] : [])
    for (const entry of entries) {
      if (entry.type === 'board') formatBoard(entry)
      if (!('pres' in entry)) continue
      presentations.add(String(entry.pres))
      lesson.presentationID.value ||= entry.pres
    }
    const has = (type: TimelineEntry['type']) => entries.some(entry => entry.type === type)
    if (has('quiz')) await getQuizStatus()
    if (has('group')) await getGroupStatus()
    if (has('review')) await getReviewStatus()
    await Promise.all([...presentations].map(getPresentation))
  }

  return { getAllPres, getPresentation }
}
