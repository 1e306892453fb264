import { ProblemType } from '../constants'
import type { SlideProblem } from './problem'

/** Lengths are in pixels, the rotation in degrees. */
export interface RemarkBox {
  left?: number
  top?: number
  width?: number
  height?: number
  zOrderPosition?: number
  rotation?: number
  fontSize?: number
  fill?: { visble?: boolean; transparency?: number; backColor?: string }
}

export interface ParagraphBox extends RemarkBox {
  spaceAfter?: number
  spaceBefore?: number
  /** A factor for the line height. */
  spaceWithin?: number
}

/** A text box if it has `paragraphs`, otherwise a picture. */
export interface RemarkShape extends RemarkBox {
  url?: string
  paragraphs?: { number?: number; bound?: ParagraphBox; lines?: { bound?: RemarkBox; html?: string }[] }[]
}

/** The correct answer as one text. Empty for votes and short answers. */
export function answerText({ Answer, answer, answers, problemType }: Readonly<SlideProblem>): string {
  return Answer || (answer ?? answers ?? []).join(problemType === ProblemType.FillBlank ? ';' : '')
}
