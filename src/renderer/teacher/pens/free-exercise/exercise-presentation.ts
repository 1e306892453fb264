import { ProblemType } from '@/shared/constants'
import { deployment } from '@/shared/deployment'
import { sameId, type Id } from '@/shared/records/id'
import { problemIdOf, type Presentation, type Slide } from '@/shared/records/presentation'

export const title = '纸笔随堂练'

/** The slide with the problem. */
export const presentationDataSlideIndex = 1

/** The presentation of an exercise that was running when the client last ended. */
let interrupted: Presentation | undefined

export function keepIfExercise(presentation: Presentation | undefined): void {
  if (presentation?.title === title) interrupted = presentation
}

/** The interrupted exercise with this problem. */
export const exerciseOf = (problemId: Id | undefined): Presentation | undefined =>
  problemId && sameId(problemIdOf(interrupted?.slides[presentationDataSlideIndex]), problemId)
    ? interrupted
    : undefined

/** The service takes a whole address in place of a storage key. */
const slideOf = (picture: string): Slide => ({
  key: picture,
  cover: picture,
  thumbnail: picture,
  shapes: [],
  slideId: 0,
  status: 0,
  clickCount: 0,
})

/** A cover and an answer sheet with one open question. The ids are filled in when it is created on the service. */
export function exercisePresentation(): Presentation {
  const { cover, answerSheet } = deployment.freeExercisePictures
  const problem = {
    answer: [],
    Score: 100,
    score: 10000,
    problemType: ProblemType.ShortAnswer,
    body: '题目内容',
    from: 0,
    VoiceAllowed: false,
    hasRemark: false,
    submit: { width: 121.5, height: 32.4, left: 702, top: 489.375031 },
  }
  return {
    title,
    version: '5.2',
    width: 960,
    height: 540,
    slides: [slideOf(cover), { ...slideOf(answerSheet), problem }],
  }
}
