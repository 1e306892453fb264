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
  expect(isShortAnswer.value).toBe(false)
  presentation.slides[0]!.problem = { problemId: 7, problemType: ProblemType.ShortAnswer }
  dispatch('setPresentation', { ...presentation })
  expect(problem.value?.problemType).toBe(ProblemType.ShortAnswer)
  expect(isShortAnswer.value).toBe(true)
})

it('does not offer the problem of an earlier slide show over a document of ours', () => {
  const { problem } = useCurrentProblem()
  dispatch('setExePresentation', { slides: [{ slideId: 9, problem: { problemId: 9 } }] })
  dispatch('setPresentation', null)
  expect(problem.value?.problemId).toBe(9)
  dispatch('setPresentation', { id: 2, slides: [{ id: 8 }] } as Presentation)
  dispatch('setVisibleLesson', true)
  expect(problem.value).toBeUndefined()
})
