import { ProblemType } from '@/shared/constants'
import { CoursewareParseStatus, type InsertedQuestion } from '@/shared/records/questions'
import { setTimeout as pause } from 'node:timers/promises'
import { deck, stepsOfDeck, type DeckSlide } from './deck/deck'
import { escapeText, plainText } from './deck/drawing'
import { problemSlide } from './deck/problem-slides'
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

  /** Each goes after the page that it names, by the numbers that the pages had before. */
  insert(text: string): void {
    const questions = JSON.parse(text) as InsertedQuestion[]
    for (const question of questions.toSorted((a, b) => a.Index - b.Index).reverse()) {
      deck.slides.splice(question.Index, 0, slideOf(question))
    }
    this.state.steps = stepsOfDeck()
    this.state.edition++
    this.onChange()
  }
}

const names: Partial<Record<ProblemType, [string, string]>> = {
  [ProblemType.MultipleChoice]: ['单选题', 'Single choice'],
  [ProblemType.MultipleChoiceMA]: ['多选题', 'Multiple choice'],
  [ProblemType.Polling]: ['投票', 'Vote'],
  [ProblemType.FillBlank]: ['填空题', 'Fill in the blanks'],
  [ProblemType.ShortAnswer]: ['主观题', 'Short answer'],
}

const shown = (markup: string) => escapeText(plainText(markup))

function slideOf({
  Title,
  ProblemType: type,
  Score,
  Options = [],
  Answer = [],
  Blanks,
}: InsertedQuestion): DeckSlide {
  const lines = Title.replace(/#Blank:(\d+)#/g, '[填空$1]').match(/.{1,30}/gu) ?? []
  return problemSlide(
    names[type] ?? ['习题', 'Question'],
    lines.map(shown),
    Options.map(({ value }) => shown(value)),
    {
      problemType: type,
      answer: [...Answer],
      ...(Score && { Score }),
      ...(type === ProblemType.Polling && { pollingCount: 1, anonymous: false }),
      ...(Blanks && {
        orderInsensitive: false,
        blanks: Blanks.map(({ Answers, Score }, n) => ({
          ...{ num: n + 1, Score, score: Score * 100, answers: Answers },
          ...{ fuzzyMatch: false, caseSensitive: false },
        })),
      }),
    },
  )
}
