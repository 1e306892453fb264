import { badRequest } from '../../core/errors'
import { perLesson } from '../../core/state'
import type { World } from '../../core/world'
import type { Lesson } from '../lessons/lessons'
import { countedAnswers, type Answer, type SentProblem } from '../problems/problems'

/** A peer review of a short-answer problem. */
export interface Review {
  id: number
  sent: SentProblem
  declaration: string
  /** By the id of the student who grades. The score is in hundredths of a point. */
  tasks: Map<number, { answer: Answer; score?: number }>
}

/** By problem id. */
export const reviewsOf = perLesson(() => new Map<string, Review>())

/** Everybody who has answered by now gets the answer of the next student or team. */
export function launchReview(world: World, lesson: Lesson, sent: SentProblem, declaration: string): Review {
  const counted = countedAnswers(sent)
  if (reviewsOf(lesson).has(sent.id)) throw badRequest('this problem has a review already')
  if (counted.length < 2) throw badRequest('a review needs two answers')
  const review: Review = { id: world.newId(), sent, declaration, tasks: new Map() }
  for (const answer of sent.answers.values()) {
    const own = counted.findIndex(other => isSameAuthor(other, answer))
    review.tasks.set(answer.person.id, { answer: counted[(own + 1) % counted.length]! })
  }
  reviewsOf(lesson).set(sent.id, review)
  return review
}

const isSameAuthor = (one: Answer, other: Answer) => (one.team ?? one.person) === (other.team ?? other.person)

/** The mean of the grades that the answer, or its team's, was given; -1 without any. */
export function peerScore({ tasks }: Review, answer: Answer): number {
  const scores = [...tasks.values()].flatMap(task =>
    task.score !== undefined && isSameAuthor(task.answer, answer) ? [task.score] : [],
  )
  return scores.length > 0 ? Math.round(scores.reduce((sum, score) => sum + score) / scores.length) : -1
}
