/*
 * Checks which problem `useCurrentProblem` reports while the presentation and the slide change in
 * the store. Both tests drive one in-memory store through dispatches and read the computed values
 * in between, so state set by the first is still there in the second.
 */
import { ProblemType } from '@/shared/constants'
import type { Presentation } from '@/shared/records/presentation'
import { connectStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { expect, it } from 'vitest'
import { useCurrentProblem } from './current-problem'

const { dispatch } = await connectStore(inMemoryPage(createMasterStore()).bridge)

it('notices a problem that an update has replaced within its slide', () => {
  const { problem, isShortAnswer } = useCurrentProblem()
  const presentation = { id: 1, slides: [{ id: 7, problem: { problemId: 7 } }] } as Presentation
  dispatch('setPresentation', presentation)
  // This read caches the computed value, so the later `true` shows that the second dispatch has
  // invalidated it.
  expect(isShortAnswer.value).toBe(false)
  presentation.slides[0]!.problem = { problemId: 7, problemType: ProblemType.ShortAnswer }
  dispatch('setPresentation', { ...presentation })
  expect(problem.value?.problemType).toBe(ProblemType.ShortAnswer)
  expect(isShortAnswer.value).toBe(true)
})

it('offers the problem of the slide that PowerPoint has named, as soon as the record has it', () => {
  const { problemId } = useCurrentProblem()
  const slides = [7, 8, 9].map(id => ({ id, problem: { problemId: id } }))
  dispatch('setVisibleAddin', true)
  dispatch('setPresentation', { id: 2, slides: slides.slice(0, 2) })
  dispatch('setSlide', { id: 9 })
  dispatch('setSlideIndex', 0)
  // The record holds slides 7 and 8 only. Index 0 must not make 7 the answer while slide 9 is
  // named.
  expect(problemId.value).toBeUndefined()
  dispatch('setPresentation', { id: 2, slides })
  expect(problemId.value).toBe(9)
  // Our own views show their slides by number.
  dispatch('setVisibleAddin', false)
  expect(problemId.value).toBe(7)
})
