import { ProblemType, Roles } from '@/shared/constants'
import type { AnswerRecord } from '@/shared/endpoints/problems'
import type { Id } from '@/shared/records/id'
import type { SlideProblem } from '@/shared/records/problem'
import { refusal, ServiceError } from '../../core/errors'
import { perLesson } from '../../core/state'
import type { World } from '../../core/world'
import type { Group } from '../classrooms/classrooms'
import { classroomsOf, roleIn, type Lesson } from '../lessons/lessons'
import type { Person } from '../people/people'
import { findSlide, invalid } from '../presentations/presentations'
import { addToTimeline } from '../timeline/timeline'
import { checkedResult } from './answer-format'

export interface Answer {
  /** Its place among the problem's answers, from 0. */
  index: number
  person: Person
  /** Set if the problem went to a grouping in which the student has a team. */
  team?: Group['teams'][number]
  result: AnswerRecord['result']
  submittedAt: number
}

/** A problem that was sent to the class. */
export interface SentProblem {
  id: string
  /** As it was when it was sent. */
  problem: SlideProblem
  /** When `limit` began to run: at the sending, or at the last extension. */
  dt: number
  /** Seconds; -1 for none, 0 once the answers were collected. */
  limit: number
  /** When the answers were collected, if the time was not up before. */
  collectedAt?: number
  group?: Group
  /** The students' answers by person id, oldest first. */
  answers: Map<number, Answer>
  /** Auditors may answer for themselves, but count in no result. */
  auditorAnswers: Map<number, Answer>
}

/** The lesson's sent problems by id, oldest first. */
export const sentProblemsOf = perLesson(() => new Map<string, SentProblem>())

export function sentProblem(lesson: Lesson, id: Id): SentProblem {
  const sent = sentProblemsOf(lesson).get(String(id))
  if (!sent) throw invalid('题目尚未发送')
  return sent
}

const endOf = ({ dt, limit, collectedAt }: SentProblem) =>
  collectedAt ?? (limit === -1 ? Infinity : dt + limit * 1000)

const isOpen = (sent: SentProblem, time: number) => time < endOf(sent)

export const answerOf = ({ answers, auditorAnswers }: SentProblem, { id }: Person): Answer | undefined =>
  answers.get(id) ?? auditorAnswers.get(id)

/** Collects the answers. */
export function finish(sent: SentProblem): void {
  sent.collectedAt = Math.min(Date.now(), endOf(sent))
  sent.limit = 0
}

/** The students who have checked in. */
export const studentsIn = (world: World, lesson: Lesson): Person[] =>
  [...lesson.checkins.keys()]
    .map(id => world.people.get(id)!)
    .filter(person => roleIn(world, lesson, person) === Roles.STUDENT)

function checkedLimit(limit: number | undefined): number {
  if (limit === -1 || (Number.isInteger(limit) && limit! > 0)) return limit!
  throw invalid('参数错误')
}

/** Sends a problem, and returns its timeline entry. */
export function unlock(world: World, lesson: Lesson, id: string, seconds?: number, groupId?: number) {
  const found = findSlide(lesson, id)
  const problem = found?.slide.problem
  if (!found || !problem) throw invalid('题目不存在')
  if (sentProblemsOf(lesson).has(id)) throw invalid('题目已发送')
  const limit = checkedLimit(seconds)
  const group = groupId ? groupFor(world, lesson, problem, groupId) : undefined
  const entry = addToTimeline(lesson, {
    type: 'problem',
    prob: id,
    sid: id,
    si: found.si,
    pres: found.presentation.id,
    limit,
    groupid: group?.id,
  })
  const answers = { answers: new Map(), auditorAnswers: new Map() }
  sentProblemsOf(lesson).set(id, { id, problem, dt: entry.dt, limit, group, ...answers })
  return entry
}

function groupFor(world: World, lesson: Lesson, problem: SlideProblem, groupId: number): Group {
  const groups = classroomsOf(world, lesson).flatMap(classroom => classroom.groups)
  const group = groups.find(({ id }) => id === groupId)
  if (problem.problemType !== ProblemType.ShortAnswer) throw invalid('只有主观题可以小组作答')
  if (!group || group.active) throw invalid('分组不存在或尚未结束')
  return group
}

/** Adds the seconds to the time that is left, or lifts the limit. Reopens a problem that has ended. */
export function extend(sent: SentProblem, seconds?: number) {
  const added = checkedLimit(seconds)
  const now = Date.now()
  const left = Math.max(0, sent.limit - Math.floor((now - sent.dt) / 1000))
  sent.limit = added === -1 ? -1 : left + added
  sent.dt = now
  sent.collectedAt = undefined
  return { prob: sent.id, extend: added, limit: sent.limit, now, dt: now }
}

/** `givenAt` is when the person answered. */
export function addAnswer(
  sent: SentProblem,
  { person, role }: { person: Person; role?: Roles },
  result: unknown,
  givenAt = Date.now(),
): void {
  if (answerOf(sent, person)) throw new ServiceError(refusal.alreadyAnswered, '此题已经作答过')
  if (!isOpen(sent, givenAt)) throw new ServiceError(refusal.answeringOver, '作答时间已结束')
  const answers = role === Roles.AUDITORS ? sent.auditorAnswers : sent.answers
  answers.set(person.id, {
    index: answers.size,
    person,
    team: sent.group?.teams.find(team => team.members.includes(person.id)),
    result: checkedResult(sent.problem, result),
    submittedAt: Date.now(),
  })
}

/** The answers that count, by `index`: of a team only the newest. A student without a team answers alone. */
export function countedAnswers(sent: SentProblem): Answer[] {
  const newest = new Map([...sent.answers.values()].map(answer => [answer.team ?? answer.person, answer]))
  return [...newest.values()].sort((one, other) => one.index - other.index)
}
