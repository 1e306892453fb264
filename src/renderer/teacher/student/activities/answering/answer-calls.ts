/**
 * The service's calls for an answer. Each resolves to a code: 0 if all is well, the code of the service's refusal, or one
 * of the negative ones below.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import type { AnswerRecord, ShortAnswerResult } from '@/shared/endpoints/problems'
import type { Id } from '@/shared/records/id'
import { thumbnailOf, uploadImage } from '../picture/upload-image'
import { answerPictures } from './answer-pictures'
import type { SentAnswer } from './sent-answers'

export const AnswerCode = {
  accepted: 0,
  lessonOver: 50004,
  timeOver: 50026,
  alreadyAnswered: 50028,
  failed: -1,
  overtaken: -2,
} as const

/**
 * A call on a connection that has died says nothing for over a minute, and by then the lesson may have ended. So another
 * is made sooner. The later ones wait longer, because the service may only be slow.
 */
const patience = ({ retry_times }: SentAnswer) => ({ timeout: retry_times > 1 ? 30_000 : 15_000 })

/** The answer with its picture's address, or undefined if that could not be uploaded. */
export async function uploadedResult({ dt, result }: SentAnswer): Promise<ShortAnswerResult | undefined> {
  const { content } = result as ShortAnswerResult
  const file = await answerPictures.read(dt)
  if (!file) return { content, pics: [{ pic: '', thumb: '' }] } // the disk was full
  const pic = await uploadImage(file).catch(error => console.error('uploadedResult:', error))
  return pic ? { content, pics: [{ pic, thumb: thumbnailOf(pic) }] } : undefined
}

/** Before a group answer is sent: a team mate's is replaced only if the student says so. */
export async function checkTeam(answer: SentAnswer, groupId?: Id): Promise<number> {
  if (!groupId) return AnswerCode.accepted
  const query = { problem_id: answer.problemId, group_id: groupId }
  const reply = await callService('GET', API.student.get_group_status, query, patience(answer))
  if (!reply.ok) return reply.reason === 'refused' ? AnswerCode.accepted : AnswerCode.failed
  const { userAnswered, user_force_temp_team: isAlone, lastResult } = reply.data
  const isSame = (lastResult?.submitTime ?? 0) === (answer.replaces ?? 0)
  if (userAnswered || isAlone || isSame) return AnswerCode.accepted
  answer.overtakenAt = lastResult?.submitTime
  return AnswerCode.overtaken
}

/** An answer counts by when it was given: if it arrives after the end, it is sent again as a late one. */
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
  if (!reply.ok && reply.code === AnswerCode.alreadyAnswered) return reply.code
  const stored = reply.ok
    ? await callService('GET', API.student.get_problem_answer, { problem_id: record.problemId }, config)
    : reply
  if (!stored.ok && !stored.isFinal) return AnswerCode.failed
  return stored.data?.result ? AnswerCode.accepted : AnswerCode.timeOver
}
