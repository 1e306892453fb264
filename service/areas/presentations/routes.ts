/*
 * Offers the HTTP endpoints for uploading, editing and fetching presentations. The three that
 * write are registered for teaching roles, and fetching is open to members of the lesson. The body
 * is checked here only for its outline, and the functions for stored presentations do the rest. On
 * fetching, students get copies from which the solutions are removed and into which their own
 * answers are put.
 */
import { teaches } from '@/shared/constants'
import type { SlideContent, SlideOperation } from '@/shared/endpoints/presentations'
import type { Id } from '@/shared/records/id'
import type { LessonCall, Router } from '../../core/router'
import { roleIn } from '../lessons/lessons'
import { answerOf, sentProblemsOf } from '../problems/problems'
import {
  changeSlides,
  createPresentation,
  invalid,
  presentationById,
  updateSlides,
  type StoredSlide,
} from './presentations'

/**
 * Checks only that the value is a list of non-null objects. The type of their fields is the
 * caller's claim, not something tested here.
 */
function records<Item>(value: unknown): Item[] {
  if (!Array.isArray(value) || value.some(item => !item || typeof item !== 'object'))
    throw invalid('参数错误')
  return value as Item[]
}

export function presentationRoutes(routes: Router): void {
  routes.teaching('POST', '/api/v3/lesson/presentation/new', ({ world, lesson, request, text, number }) => {
    const [width, height] = [number('width'), number('height')]
    // Refuses a missing size as well as zero.
    if (!width || !height) throw invalid('参数错误')
    const { id, slides } = createPresentation(world, lesson, {
      title: text('title'),
      width,
      height,
      slides: records<SlideContent>(request.fields.slides),
    })
    // Each text joins id and position, counted from 1: a third slide with id 42 becomes `42:3`.
    return { id, slides: slides.map((slide, index) => `${slide.id}:${index + 1}`) }
  })

  routes.teaching('POST', '/api/v3/lesson/presentation/update-slides', ({ lesson, request, text }) => {
    const presentation = presentationById(lesson, text('presentationId'))
    updateSlides(presentation, records<SlideContent & { id: Id }>(request.fields.slides))
  })

  routes.teaching('POST', '/api/v3/lesson/presentation/change', ({ world, lesson, request, text }) => {
    const presentation = presentationById(lesson, text('presentationId'))
    // The returned list has one entry per operation, in the order sent, from which the client
    // learns the ids of added slides.
    return changeSlides(world, presentation, records<SlideOperation>(request.fields.operations))
  })

  routes.inLesson('GET', '/api/v3/lesson/presentation/fetch', call => {
    // The slides are split off because they are rebuilt below for the person who asks.
    const { slides, ...presentation } = presentationById(call.lesson, call.text('presentation_id'))
    const isTeacher = teaches(roleIn(call.world, call.lesson, call.person))
    return {
      ...presentation,
      version: '5.0',
      slides: slides.map((slide, index) => ({
        ...(isTeacher ? slide : withOwnAnswer(withoutSolution(slide), call)),
        index: index + 1,
      })),
    }
  })
}

/** Students get the question but not its right answer. */
function withoutSolution(slide: StoredSlide): StoredSlide {
  if (!slide.problem) return slide
  // Blanks carry answers of their own, so emptying `answer` alone would still give the solution
  // away.
  const blanks = slide.problem.blanks?.map(blank => ({ ...blank, answers: [] }))
  // Builds new objects, since the stored slide is the one that teachers get with its solution.
  return { ...slide, problem: { ...slide.problem, answer: [], blanks } }
}

/**
 * Adds the student's submitted result, so that it is there again after a reload. The slide comes
 * back unchanged if the problem has not been sent or this person has not answered.
 */
function withOwnAnswer(slide: StoredSlide, { lesson, person }: LessonCall): StoredSlide {
  const sent = sentProblemsOf(lesson).get(String(slide.id))
  const answer = sent && answerOf(sent, person)
  return answer && slide.problem ? { ...slide, problem: { ...slide.problem, result: answer.result } } : slide
}
