import { CoursewareParseStatus } from '@/shared/service-constants'
import { setTimeout as pause } from 'node:timers/promises'
import { deck } from './deck/deck'
import { slideOf, withPlaces } from './deck/question-slides'
import { readDeck } from './deck/read-slides'
import type { PipeClient } from './pipe-client'
import type { AddinState } from './state'

const timePerSlide = 60

/** The add-in's part in question generation: it reads the slides and inserts what the teacher chooses. */
export class Questions {
  /** Counts the readings; a new one ends the one before. */
  private reading = 0

  constructor(
    private readonly state: AddinState,
    private readonly pipe: PipeClient,
    private readonly onChange: () => void,
  ) {}

  open(): void {
    this.pipe.send({ op: 'onekeysetquestions', action: 'show', path: deck.path })
  }

  close(): void {
    this.pipe.send({ op: 'closeonekeywnd', hwnd: this.state.questionWindow, stoptasks: true })
  }

  async parse(): Promise<void> {
    const reading = ++this.reading
    const scounttotal = deck.slides.length
    const report = (state: CoursewareParseStatus, scountprocessed = 0) =>
      this.pipe.send({ op: 'onekeyprogress', state, msg: '', scountprocessed, scounttotal })
    report(CoursewareParseStatus.INITIAL)
    await pause(timePerSlide)
    report(CoursewareParseStatus.PREPARING)
    for (let slide = 1; slide <= scounttotal; slide++) {
      await pause(timePerSlide)
      if (reading !== this.reading) return
      report(CoursewareParseStatus.PARSING, slide)
    }
    this.pipe.send({ op: 'onekeysetquestions', action: 'update', cards: JSON.stringify(readDeck()) })
  }

  insert(text: string): void {
    for (const { question, place } of withPlaces(text)) deck.slides.splice(place, 0, slideOf(question))
    this.state.edition++
    this.onChange()
  }
}
