/*
 * Finds short answers in a sent problem and shapes them for the client. A problem sent to a group
 * yields team answers with group details, any other yields answers with a single author. Lists and
 * neighbours are built from the counted answers, while lookups by number and team histories go
 * through all stored ones. Sharing is not kept on the answer but read from the lesson's timeline.
 */
import { ProblemType } from '@/shared/constants'
import type { ShortAnswerResult } from '@/shared/endpoints/problems'
import type { AnswerPage, SingleAnswer, TeamAnswer, TeamSubmission } from '@/shared/endpoints/short-answers'
import { sameId, type Id } from '@/shared/records/id'
import type { World } from '../../core/world'
import type { Group } from '../classrooms/classrooms'
import type { Lesson } from '../lessons/lessons'
import { invalid } from '../presentations/presentations'
import { countedAnswers, sentProblem, type Answer, type SentProblem } from '../problems/problems'
import { timelineOf } from '../timeline/timeline'

export function shortAnswerProblem(lesson: Lesson, id: Id): SentProblem {
  const sent = sentProblem(lesson, id)
  // The cast in resultOf relies on this check, so callers should get their problem from here.
  if (sent.problem.problemType !== ProblemType.ShortAnswer) throw invalid('不是主观题')
  return sent
}

/** Also finds an answer that a team has replaced since. */
export const answerAt = (sent: SentProblem, index?: number): Answer | undefined =>
  [...sent.answers.values()].find(answer => answer.index === index)

/** The timeline entry by which an answer went to the class, if it did. */
export const shareOf = (lesson: Lesson, problemId: Id, index: Id) =>
  timelineOf(lesson)
    .filter(entry => entry.type === 'share' && entry.cat === 'subjective')
    .find(({ pid, spid }) => sameId(pid, problemId) && sameId(spid, index))

/**
 * Answer numbers are unique only within a problem, so the id carries both: answer 3 of problem 12
 * is "12-3".
 */
export const resultIdOf = (sent: SentProblem, answer: Answer) => `${sent.id}-${answer.index}`
export const resultOf = (answer: Answer) => answer.result as ShortAnswerResult
const authorOf = ({ person: { name, avatar } }: Answer) => ({ name, avatar })
const groupInfoOf = ({ id, name }: Group) => ({ groupId: id, groupName: name })

/** A student without a team counts as a team of one. */
function teamAnswer(world: World, sent: SentProblem, answer: Answer): TeamAnswer {
  const { index, team, person, submittedAt } = answer
  // Each member must be a known person, or reading the avatar throws.
  const memberList = (team?.members ?? [person.id]).map(id => ({ avatar: world.people.get(id)!.avatar }))
  return {
    resultInfo: {
      index,
      result: resultOf(answer),
      resultId: resultIdOf(sent, answer),
      submitTime: submittedAt,
    },
    teamInfo: { teamId: team?.id ?? 0, teamName: team?.name ?? person.name, memberList },
    scoreInfo: { score: -1, totalScore: sent.problem.score ?? 0 },
  }
}

export function answerPage(world: World, sent: SentProblem, lastIndex: number, size: number): AnswerPage {
  const all = countedAnswers(sent).reverse()
  // A negative lastIndex starts at the newest. Otherwise the page holds answers strictly below it,
  // so a client passes the last number it has. With numbers 0 to 6 and size 3, it gets 6, 5, 4,
  // and after 4 it gets 3, 2, 1.
  const page = all.filter(({ index }) => lastIndex < 0 || index < lastIndex).slice(0, size)
  if (sent.group) {
    return { groupInfo: groupInfoOf(sent.group), resultList: page.map(one => teamAnswer(world, sent, one)) }
  }
  const list = page.map(answer => ({
    index: answer.index,
    result: resultOf(answer),
    user: authorOf(answer),
    time: answer.submittedAt,
  }))
  // The count covers all counted answers, not just this page.
  return { count: all.length, list }
}

export function singleAnswer(world: World, sent: SentProblem, answer: Answer): SingleAnswer {
  if (!sent.group) return { ...resultOf(answer), user: authorOf(answer), submitTime: answer.submittedAt }
  // Relies on ascending numbers. With counted answers 2, 5 and 9, number 5 has nextIndex 2 and
  // lastIndex 9: next means older, as in the list. An end of the row gives null.
  const numbers = countedAnswers(sent).map(({ index }) => index)
  const extra = {
    nextIndex: numbers.findLast(index => index < answer.index) ?? null,
    lastIndex: numbers.find(index => index > answer.index) ?? null,
  }
  return { groupInfo: groupInfoOf(sent.group), ...teamAnswer(world, sent, answer), extra }
}

/**
 * Blanks the author but keeps the text of the answer and its time. It leaves out team and group
 * details too, even for a problem sent to a group.
 */
export const anonymousAnswer = (answer: Answer): SingleAnswer => ({
  ...resultOf(answer),
  user: { name: '', avatar: '' },
  submitTime: answer.submittedAt,
})

/** Newest first. */
export const teamHistory = (sent: SentProblem, teamId: Id): TeamSubmission[] =>
  [...sent.answers.values()]
    .filter(({ team }) => sameId(team?.id, teamId))
    .reverse()
    .map(answer => ({
      id: resultIdOf(sent, answer),
      user: authorOf(answer),
      result: resultOf(answer),
      submitTime: answer.submittedAt,
    }))
