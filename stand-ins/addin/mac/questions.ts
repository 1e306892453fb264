/** The macros of question generation. */
import type { CoursewareSlides } from '@/shared/records/questions'
import { CoursewareParseStatus } from '@/shared/service-constants'
import { setTimeout as pause } from 'node:timers/promises'
import { slideOf, withPlaces } from '../deck/question-slides'
import { readDeck } from '../deck/read-slides'
import { decoded } from './authoring'
import type { Command } from './endpoint-client'
import type { MacAddin } from './mac-addin'

export function questionMacros(addin: MacAddin): Record<string, Command> {
  const { presentation } = addin
  function read(): CoursewareSlides {
    const { Slides = [], ...header } = readDeck(presentation.slides.map(({ pictures }) => ({ pictures })))
    return {
      ...header,
      Slides: Slides.map((slide, n) => ({ ...slide, SlideID: presentation.slides[n]!.id })),
    }
  }

  async function insert(opid: string, text: string): Promise<void> {
    const questions = withPlaces(text)
    for (const [n, { question, place }] of questions.entries()) {
      await pause(400)
      presentation.insertSlide(place + 1, slideOf(question))
      addin.onEdited()
      addin.emit('change')
      void addin.post({ op: 'insertquesresult', code: 0, opid, done: n + 1, total: questions.length })
    }
  }

  return {
    OneKeyRunParse_Slides([path]) {
      if (path !== presentation.path) throw new Error('The presentation is not open.')
      const { Slides = [], ...outline } = read()
      const cards = { ...outline, Slides: Slides.map(({ SlideIndex, SlideID }) => ({ SlideIndex, SlideID })) }
      void addin.post(
        { op: 'onekeyprogress', state: CoursewareParseStatus.PREPARING },
        { op: 'onekeyrunparse_slides', cards: JSON.stringify(cards) },
      )
    },
    OneKeyRunParse_Slide([index]) {
      const slide = read().Slides?.[Number(index) - 1]
      if (slide) void addin.post({ op: 'onekeyrunparse_slide', slide: JSON.stringify(slide) })
    },
    OneKeyRunParse_ClearCache() {},
    /** Returns at once and reports each question that it has inserted. */
    InsertAllQuestions: ([opid, text]) => void insert(String(opid), decoded(text)),
  }
}
