/** Answers that have not reached the service yet. They wait in local storage, so they survive a restart. */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { sleep } from '@/renderer/common/common-utils'
import { storedAnswers } from '@/renderer/common/stored-answers'
import type { AnswerRecord, ShortAnswerResult } from '@/shared/endpoints/problems'
import { sameId, type Id } from '@/shared/records/id'
import { thumbnailOf, uploadImage } from '../picture/upload-image'
import { answerPictures } from './answer-pictures'

export const AnswerCode = {
  accepted: 0,
  lessonOver: 50004,
  timeOver: 50026,
  alreadyAnswered: 50028,
  failed: -1,
  overtaken: -2,
} as const

/** The codes after which an answer is not sent again by itself. */
const finalCodes: number[] = [AnswerCode.accepted, AnswerCode.alreadyAnswered, AnswerCode.timeOver]

/** The answer path names neither lesson nor user, so each entry says whose it is. */
export interface Owner {
  lessonId: Id
  userId: Id
}

export interface SentAnswer extends AnswerRecord {
  /** When the team answer was submitted that the student replaces. */
  replaces?: number
  /** When a team answer was submitted that the student doesn't know of. */
  overtakenAt?: number
  /** How often it could not be sent. */
  retry_times?: number
  /** Its picture is still a file, which is among the `answerPictures` and has to be uploaded first. */
  hasFile?: boolean
}

type QueuedAnswer = SentAnswer & Owner & { retry_times: number }

/** Entries of lessons that were never entered again are dropped after a week. */
const maxAge = 7 * 24 * 3_600_000
const { read, write } = storedAnswers<QueuedAnswer>('answer_problem', maxAge)

/**
 * A call on a connection that has died says nothing for over a minute, and by then the lesson may have ended. So another
 * is made sooner. The later ones wait longer, because the service may only be slow.
 */
const patience = ({ retry_times = 0 }: SentAnswer) => ({ timeout: retry_times > 1 ? 30_000 : 15_000 })

/**
 * Resolves to the reply's code, or to -1 if there was no reply. An answer counts by when it was given: if it arrives after
 * the end, it is sent again as a late one.
 */
export async function submit(answer: SentAnswer): Promise<number> {
  const { problemId, problemType, dt, result } = answer
  const record = { problemId, problemType, dt, result }
  const config = patience(answer)
  const reply = await callService('POST', API.student.answer_problem, record, config)
  if (reply.ok) return AnswerCode.accepted
  if (reply.reason === 'refused' && reply.code) {
    const isLate = reply.code === AnswerCode.timeOver || reply.code === AnswerCode.lessonOver
    return isLate ? submitLate(record, config) : reply.code
  }
  console.error('submit:', reply.message)
  return AnswerCode.failed
}

/** Which late answers count is up to the service, so only an answer that it then has is accepted. */
async function submitLate(record: AnswerRecord, config: { timeout: number }): Promise<number> {
  const reply = await callService('POST', API.student.retry_answer_problem, record, config)
  const stored = reply.ok
    ? await callService('GET', API.student.get_problem_answer, { problem_id: record.problemId }, config)
    : reply
  if (!stored.ok && !stored.isFinal) return AnswerCode.failed
  return stored.data?.result ? AnswerCode.accepted : AnswerCode.timeOver
}

/** Before a group answer is sent: a team mate's is replaced only if the student says so. */
export async function checkTeam(answer: SentAnswer, groupId: Id): Promise<number> {
  const { problemId, replaces } = answer
  const query = { problem_id: problemId, group_id: groupId }
  const reply = await callService('GET', API.student.get_group_status, query, patience(answer))
  if (!reply.ok) return reply.reason === 'refused' ? AnswerCode.accepted : AnswerCode.failed
  const { userAnswered, user_force_temp_team: isAlone, lastResult } = reply.data
  const isSame = (lastResult?.submitTime ?? 0) === (replaces ?? 0)
  if (userAnswered || isAlone || isSame) return AnswerCode.accepted
  answer.overtakenAt = lastResult?.submitTime
  return AnswerCode.overtaken
}

/** One user's entries for one lesson. */
export function answerQueue(owner: Owner) {
  const isOwn = (entry: QueuedAnswer) =>
    sameId(entry.lessonId, owner.lessonId) && sameId(entry.userId, owner.userId)
  const isFor = (entry: QueuedAnswer, problemId: Id) => isOwn(entry) && sameId(entry.problemId, problemId)

  function saveAnswer(record: SentAnswer, picture?: File): void {
    if (picture) answerPictures.add(record.dt, picture, maxAge)
    write([...read(), { ...record, ...owner, retry_times: 1 }])
  }

  /** Puts the uploaded picture into an answer that was submitted before. Returns 0 if the answer can be sent now. */
  async function completePicture(record: SentAnswer): Promise<number> {
    const { dt, problemId } = record
    const { content } = record.result as ShortAnswerResult
    const file = await answerPictures.read(dt)
    let address = ''
    if (file) {
      // A slow upload goes on, and the next attempt waits for the same one.
      const upload = Promise.race([uploadImage(file), sleep(patience(record).timeout)])
      address = (await upload.catch(error => console.error('completePicture:', error))) ?? ''
      // The student may have removed the picture meanwhile.
      if (!address || !answerPictures.has(dt)) return AnswerCode.failed
    } else if (!content) return AnswerCode.timeOver // the disk was full, and nothing else is left
    const thumb = address && thumbnailOf(address)
    Object.assign(record, { result: { content, pics: [{ pic: address, thumb }] }, hasFile: false })
    write(read().map(entry => (isFor(entry, problemId) && entry.dt === dt ? { ...entry, ...record } : entry)))
    answerPictures.remove(dt)
    return AnswerCode.accepted
  }

  function drop(problemId: Id): void {
    const entries = read()
    const kept = entries.filter(entry => !isFor(entry, problemId))
    if (kept.length < entries.length) write(kept)
  }

  /** Removes only this answer, which was refused at once. */
  const takeBack = ({ problemId, dt }: AnswerRecord) =>
    write(read().filter(entry => !isFor(entry, problemId) || entry.dt !== dt))

  /** The newest answer to each problem: it is the one that the student meant. */
  function waiting(): SentAnswer[] {
    const own = read().filter(isOwn)
    const newest = new Map(own.map(entry => [String(entry.problemId), entry]))
    return [...newest.values()]
  }

  /**
   * Makes another attempt with a waiting answer, and returns the code. One that came too late goes too: if the time is
   * extended, what the student has entered since counts.
   */
  async function resend(record: SentAnswer, attempt = submit): Promise<number> {
    const code = await attempt(record)
    if (finalCodes.includes(code)) {
      drop(record.problemId)
    } else {
      const entries = read()
      const entry = entries.findLast(other => isFor(other, record.problemId))
      if (entry) entry.retry_times++
      write(entries)
    }
    return code
  }

  return { saveAnswer, completePicture, drop, takeBack, waiting, resend }
}
