/*
 * Fetches a presentation over the bridge one slide at a time. The outline supplies the list of
 * slides, and each expected slide is merged into it before the next is requested. After the last
 * one the completed deck goes to `readSlides`, and the other side is told to clear its cache.
 */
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
  /** The slide that was asked for. Another one belongs to a reading that was started over. */
  let awaited = 0
  const showProgress = (state: CoursewareParseStatus, scountprocessed: number) =>
    setProgress({ state, scountprocessed, scounttotal: deck.Slides?.length })

  function askFor(index: number): void {
    awaited = index
    bridge.send('ai-problem-run-parse-slide', { index })
  }

  function takeOutline(outline: CoursewareSlides): void {
    const first = outline.Slides?.[0]
    if (!first) return
    deck = outline
    askFor(first.SlideIndex ?? 1)
    showProgress(CoursewareParseStatus.PARSING, 0)
  }

  function takeSlide(slide: CoursewareSlide): void {
    const { SlideID, SlideIndex = 0 } = slide
    const { Slides = [] } = deck
    const known = Slides.find(one => one.SlideID === SlideID)
    // A slide that is unknown to the outline or out of turn is dropped without a new request.
    if (!SlideID || !known || SlideIndex !== awaited) return
    // Indexes count from 1, so slide 3 replaces `Slides[2]`.
    Slides[SlideIndex - 1] = { ...known, ...slide }
    if (SlideIndex < Slides.length) {
      askFor(SlideIndex + 1)
      return showProgress(CoursewareParseStatus.PARSING, SlideIndex)
    }
    // With nothing awaited, a repeat of the last slide can't hand over the deck twice.
    awaited = 0
    showProgress(CoursewareParseStatus.POSTING, SlideIndex)
    readSlides(deck)
    bridge.send('ai-problem-clear-cache')
  }

  return { takeOutline, takeSlide }
}
