import { bridge } from '@/renderer/common/bridge'
import type { CoursewareProgress, CoursewareSlide, CoursewareSlides } from '@/shared/records/questions'
import { CoursewareParseStatus } from '@/shared/service-constants'

interface Page {
  readSlides(deck: CoursewareSlides): void
  setProgress(progress: CoursewareProgress): void
}

/** Asks for the slides one after the other, so that a long presentation doesn't block PowerPoint. */
export function readSlideBySlide({ readSlides, setProgress }: Page) {
  let deck: CoursewareSlides = {}
  const showProgress = (state: CoursewareParseStatus, scountprocessed: number) =>
    setProgress({ state, scountprocessed, scounttotal: deck.Slides?.length })

  function takeOutline(outline: CoursewareSlides): void {
    const first = outline.Slides?.[0]
    if (!first) return
    deck = outline
    bridge.send('ai-problem-run-parse-slide', { index: first.SlideIndex ?? 1 })
    showProgress(CoursewareParseStatus.PARSING, 0)
  }

  function takeSlide(slide: CoursewareSlide): void {
    const { SlideID, SlideIndex = 0 } = slide
    const { Slides = [] } = deck
    const known = Slides.find(one => one.SlideID === SlideID)
    if (!SlideID || !known) return
    Slides[SlideIndex - 1] = { ...known, ...slide }
    if (SlideIndex < Slides.length) {
      bridge.send('ai-problem-run-parse-slide', { index: SlideIndex + 1 })
      return showProgress(CoursewareParseStatus.PARSING, SlideIndex)
    }
    showProgress(CoursewareParseStatus.POSTING, SlideIndex)
    readSlides(deck)
    bridge.send('ai-problem-clear-cache')
  }

  return { takeOutline, takeSlide }
}
