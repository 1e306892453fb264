/** Slides for the questions that the client has inserted. */
import { ProblemType } from '@/shared/constants'
import type { InsertedQuestion } from '@/shared/records/questions'
import type { DeckSlide } from './deck'
import { escapeText, plainText } from './drawing'
import { problemSlide } from './problem-slides'

/** Each goes after the page that it names, by the numbers that the pages had before. */
export const withPlaces = (text: string) =>
  (JSON.parse(text) as InsertedQuestion[])
    .toSorted((a, b) => a.Index - b.Index)
    .map((question, n) => ({ question, place: question.Index + n }))

/**
 * A type without an entry here gets the general heading in slideOf.
 */
const names: Partial<Record<ProblemType, [string, string]>> = {
  [ProblemType.MultipleChoice]: ['单选题', 'Single choice'],
  [ProblemType.MultipleChoiceMA]: ['多选题', 'Multiple choice'],
  [ProblemType.Polling]: ['投票', 'Vote'],
  [ProblemType.FillBlank]: ['填空题', 'Fill in the blanks'],
  [ProblemType.ShortAnswer]: ['主观题', 'Short answer'],
}

/**
 * Markup is reduced to its text before the escaping. The other way round, the tags would be
 * escaped too and show up as text.
 */
const shown = (markup: string) => escapeText(plainText(markup))

export function slideOf({
  Title,
  ProblemType: type,
  Score,
  Options = [],
  Answer = [],
  Blanks,
}: InsertedQuestion): DeckSlide {
  // Blank markers are replaced before the text is cut into lines of at most 30 characters, so 70
  // characters give lines of 30, 30 and 10. A line break in the title also ends a line, and an
  // empty title gives no lines.
  const lines = Title.replace(/#Blank:(\d+)#/g, '[填空$1]').match(/.{1,30}/gu) ?? []
  // A question without options passes an empty list, which leaves out the bullets. Scores of
  // blanks are turned into hundredths here, 1.5 into 150.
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
