/*
 * Keeps the teachers' library of papers and, for each lesson, the quizzes published from it. A
 * paper is published at most once in a lesson; students' choices are then turned into scores at
 * once, and the choices themselves are not kept. Listings and statistics are derived from these
 * two stores whenever they are asked for.
 */
import type { Paper, PaperListing, QuizStatistics, ScoreRange } from '@/shared/endpoints/papers'
import { sameId, type Id } from '@/shared/records/id'
import { refusal, ServiceError } from '../../core/errors'
import { perLesson, perWorld } from '../../core/state'
import type { World } from '../../core/world'
import type { Lesson } from '../lessons/lessons'
import type { Person } from '../people/people'
import { invalid } from '../presentations/presentations'
import { studentsIn } from '../problems/problems'

/** A single choice. */
export interface Question {
  body: string
  /** Their URLs. */
  pictures?: string[]
  options: string[]
  /** Position of the right option; a poll has none. */
  answer?: number
}

interface Owned {
  id: number
  ownerId: number
  title: string
  createTime: number
}

/**
 * Without a `folderId` the paper lies outside all folders.
 */
export interface StoredPaper extends Owned {
  folderId?: number
  questions: Question[]
}

/**
 * Refers to the library's own paper object, not a copy; `unpublished` recognises a published paper
 * by that identity.
 */
export interface PublishedQuiz {
  id: number
  paper: StoredPaper
  publishedAt: number
  finishedAt?: number
  /** By person id, out of `fullScore`. */
  scores: Map<number, number>
}

const fullScore = 100
/**
 * Neighbouring limits form the ranges 0–60, 60–70, 70–80, 80–90 and 90–100.
 */
const rangeLimits = [0, 60, 70, 80, 90, fullScore]

export const libraryOf = perWorld(() => ({ folders: [] as Owned[], papers: [] as StoredPaper[] }))
/** Oldest first. */
export const quizzesOf = perLesson((): PublishedQuiz[] => [])

export function findQuiz(lesson: Lesson, id: Id): PublishedQuiz {
  const quiz = quizzesOf(lesson).find(one => sameId(one.id, id))
  if (!quiz) throw invalid('试卷不存在')
  return quiz
}

/**
 * Looks at the quizzes of this lesson alone, so a paper published here is still available in
 * another lesson.
 */
const unpublished = (world: World, lesson: Lesson, teacher: Person) =>
  libraryOf(world).papers.filter(
    paper => paper.ownerId === teacher.id && !quizzesOf(lesson).some(quiz => quiz.paper === paper),
  )

/** The teacher's papers in a folder, or outside all folders, that this lesson has not had. */
export const papersIn = (world: World, lesson: Lesson, teacher: Person, folderId?: number): Paper[] =>
  unpublished(world, lesson, teacher)
    .filter(paper => paper.folderId === folderId)
    .map(({ id, title, createTime }) => ({ paperId: id, title, createTime }))

export function listing(world: World, lesson: Lesson, teacher: Person): PaperListing {
  const dir = libraryOf(world)
    .folders.filter(({ ownerId }) => ownerId === teacher.id)
    .map(({ id, title, createTime }) => ({ dirId: id, title, createTime }))
  const quiz = quizzesOf(lesson).map(({ id, paper, publishedAt, finishedAt }) => ({
    quizId: id,
    title: paper.title,
    createTime: paper.createTime,
    publishTime: publishedAt,
    end: finishedAt !== undefined,
  }))
  // Quizzes are stored oldest first and shown newest first. `reverse` works in place, but on the
  // mapped array, so the stored order is kept.
  return { dir, paper: papersIn(world, lesson, teacher), quiz: quiz.reverse() }
}

export function publish(world: World, lesson: Lesson, teacher: Person, paperId: Id): PublishedQuiz {
  // Searches all folders. A paper that is unknown, somebody else's or already published gives the
  // same error.
  const paper = unpublished(world, lesson, teacher).find(({ id }) => sameId(id, paperId))
  if (!paper) throw invalid('试卷不存在或已发布')
  const quiz = { id: world.newId(), paper, publishedAt: Date.now(), scores: new Map<number, number>() }
  quizzesOf(lesson).push(quiz)
  return quiz
}

/**
 * Compares with undefined because 0 is a proper answer, the first option.
 */
const scored = ({ questions }: StoredPaper) => questions.filter(({ answer }) => answer !== undefined)
/**
 * True for a paper without questions as well.
 */
export const isAllPoll = (paper: StoredPaper) => scored(paper).length === 0

/** `choices` has the position of the chosen option for each question. */
export function handIn(quiz: PublishedQuiz, student: Person, choices: unknown): void {
  const { paper, scores } = quiz
  // Comes before the check for the end, so a student who has handed in is told so even after the
  // quiz is over.
  if (scores.has(student.id)) throw new ServiceError(refusal.alreadyAnswered, '已经交过卷了')
  if (quiz.finishedAt) throw new ServiceError(refusal.answeringOver, '老师已收卷')
  if (!Array.isArray(choices) || choices.length !== paper.questions.length) throw invalid('答案格式错误')
  // The comparison is strict: null or the string "1" does not match answer 1, and a poll gains
  // nothing.
  const right = paper.questions.filter(({ answer }, n) => answer !== undefined && answer === choices[n])
  // Polls are left out of the divisor: 2 right of 3 scored questions give 67, however many polls
  // the paper has. In a paper of polls the divisor becomes 1, so the score is 0 and not NaN.
  scores.set(student.id, Math.round((fullScore * right.length) / (scored(paper).length || 1)))
}

/** Highest first. A score on a limit belongs to the range above it. */
function distribution(scores: number[]): ScoreRange[] {
  const ranges = rangeLimits.slice(1).map((to, n) => ({ from: rangeLimits[n]!, to, count: 0 }))
  // Takes the last range whose lower limit the score reaches: 70 counts in 70–80, and 100 in
  // 90–100, since no range starts at 100.
  for (const score of scores) ranges.findLast(({ from }) => score >= from)!.count++
  return ranges.reverse()
}

export function statistics(world: World, lesson: Lesson, quiz: PublishedQuiz): QuizStatistics {
  const students = studentsIn(world, lesson)
  // Students without a score drop out, but a score of 0 stays, because `??` replaces only a
  // missing one. `total` thus counts hand-ins, and `members` everybody.
  const scores = students.flatMap(({ id }) => quiz.scores.get(id) ?? [])
  return {
    publishTime: quiz.publishedAt,
    quizDeadline: quiz.finishedAt ?? 0,
    quizFinished: quiz.finishedAt !== undefined,
    total: scores.length,
    members: students.length,
    isAllPoll: isAllPoll(quiz.paper),
    data: isAllPoll(quiz.paper) ? [] : distribution(scores),
  }
}
