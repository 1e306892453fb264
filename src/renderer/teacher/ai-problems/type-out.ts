/*
 * Shows a card's text as if it were being typed: the body in pieces, then the answers, the options
 * one after another, and the position text last. Progress is kept on the card itself, in the
 * `Typeing` text and `TypeingStatus` of its parts. `isWanted` is asked anew before each piece and
 * each option.
 */
import { sleep } from '@/renderer/common/common-utils'
import { TypeingStatus } from '@/shared/service-constants'
import { typedAnswer, type GeneratedProblem } from './generated-problem'

const typingInterval = 100

/** Types a card out, for as long as it is wanted. */
export async function typeOut(card: GeneratedProblem, isWanted: () => boolean): Promise<void> {
  const { NOT_START, TYPING, DONE } = TypeingStatus
  const { Body, Position, Options = [], Blanks = [] } = card
  const Answer = typedAnswer(card)
  for (const part of [Body, Position, ...(Answer ? [Answer] : [])]) {
    Object.assign(part, { Typeing: '', TypeingStatus: NOT_START })
  }
  for (const option of Options) option.TypeingStatus = NOT_START

  /** Adds the pieces one by one. */
  async function type(text: typeof Body, pieces: string[]): Promise<void> {
    text.TypeingStatus = TYPING
    for (const piece of pieces) {
      if (!isWanted()) return
      text.Typeing += piece
      await sleep(typingInterval)
    }
    text.TypeingStatus = DONE
  }

  card.TypeingStatus = TYPING
  await sleep(typingInterval)
  // `[^]` also matches line breaks, which a dot would drop. 25 characters come as 10, 10 and 5;
  // empty content matches nothing and gives no pieces.
  await type(Body, Body.Content.match(/[^]{1,10}/g) ?? [])
  // One piece for each blank: the answers 'a' and 'b' are typed at once as 'a/b '.
  const answers = Blanks.map(({ Answers }) => `${Answers.join('/')} `)
  if (Answer) await type(Answer, answers)
  for (const option of Options) {
    if (!isWanted()) return
    option.TypeingStatus = TYPING
    await sleep(2 * typingInterval)
    option.TypeingStatus = DONE
  }
  await type(Position, [Position.Content])
  card.TypeingStatus = DONE
}
