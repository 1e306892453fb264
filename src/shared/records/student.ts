import type { ProblemType } from '../constants'
import type { Id } from './id'
import type { Slide } from './presentation'
import type { Box, SlideProblem } from './problem'
import type { TimelineEntry } from './timeline'

export const CardType = {
  MESSAGE: 1,
  SLIDE: 2,
  PROBLEM: 3,
  QUIZ: 4,
  RED_PACKET: 5,
  POST: 6,
  ANSWER: 7,
  GROUP: 8,
  REVIEW: 9,
  SCREENSHOT: 10,
  SHARED_BOARD: 11,
  BOARD: 12,
  ANALYSIS: 13,
} as const
export type CardType = TimelineCard['type']

/** What every card of the student's timeline has. */
interface Card {
  /** Identifies the card, whatever its position. */
  key: string
  /** Its position in the timeline. It changes when an earlier card is added or removed. */
  index: number
  /** The service's time of the event, in milliseconds since the epoch. */
  time?: number
  /** The message it was built from. */
  event?: TimelineEntry
  /** The student has finished it. */
  isComplete?: boolean
  /** It asks something of the student, who has not opened it yet. */
  isUnseen?: boolean
}

/** A picture with the size of what it shows. */
interface Picture {
  src?: string
  rate?: number
  Width?: number
  Height?: number
}

export interface MessageCard extends Card {
  type: 1
  /** The text as the service wrote it. The event's code, if any, gives the text that is shown. */
  oriMessage: string
}

export interface SlideCard extends Card, Picture {
  type: 2
  sid: Id
  slideID?: Id
  pageIndex: number
  presentationid: Id
  /** The student has marked it as unclear, as a favourite. */
  hasQuestion?: boolean
  hasStore?: boolean
  /** 0 no overlay, 1 builds still running, 2 complete. */
  animation?: 0 | 1 | 2
}

export interface ProblemCard extends Card, Picture {
  type: 3
  sid: Id
  pageIndex: number
  presentationid: Id
  limit: number
  problemType?: ProblemType
  problemID?: Id
  options?: SlideProblem['bullets'] | SlideProblem['options']
  submit?: Box
  cover?: string
  pageURL?: string
  groupid?: Id
  score?: number
  body?: string
  pollingCount?: number
}

export interface QuizCard extends Card {
  type: 4
  quiz: Id
  title: string
  papername?: string
  total: number
  count?: number
  href?: string
}

export interface RedPacketCard extends Card {
  type: 5
  redpacketID: Id
  count: number
  total: number
  /** How many have won. */
  length: number
}

export interface PostCard extends Card {
  type: 6
  postid: Id
  anon?: boolean
}

export interface AnswerCard extends Card {
  type: 7
  pid: Id
  spid: Id
  anon?: boolean
}

export interface GroupCard extends Card {
  type: 8
  teamid?: Id
  groupid: Id
  cat?: 'random' | 'free'
  groupType?: 'random' | 'free'
  href?: string
}

export interface ReviewCard extends Card {
  type: 9
  reviewid: Id
  prob: Id
  pageIndex?: number
  cover?: string
  score?: number
  width?: number
  height?: number
}

export interface ScreenshotCard extends Card, Picture {
  type: 10
  cat: string
  url: string
}

export interface SharedBoardCard extends Card, Picture {
  type: 11
  board: { url: string; [field: string]: unknown }
}

export interface BoardCard extends Card {
  type: 12
  boardid: Id
  devwidth: number
  devheight: number
  action?: string
  dt?: number
  rate?: number
  doubt?: boolean
  emphasis?: boolean
}

export interface AnalysisCard extends Card {
  type: 13
  remark: Record<string, unknown>
  problemID?: Id
  pageIndex?: number
  pageURL?: string
}

/** A card of the timeline that a student follows a lesson by. */
export type TimelineCard =
  | MessageCard
  | SlideCard
  | ProblemCard
  | QuizCard
  | RedPacketCard
  | PostCard
  | AnswerCard
  | GroupCard
  | ReviewCard
  | ScreenshotCard
  | SharedBoardCard
  | BoardCard
  | AnalysisCard

export type CardOf<Type extends CardType> = Extract<TimelineCard, { type: Type }>

/** What may be written to an existing card. */
export type CardChanges<Card = TimelineCard> = Card extends unknown
  ? Partial<Omit<Card, 'key' | 'index' | 'type'>>
  : never

/** A problem that was sent: its slide, with the size of its presentation. */
export interface ProblemEntry extends Slide {
  problem: SlideProblem
  Width?: number
  Height?: number
  /** Seconds left at the service's last report. */
  leaveTime?: number
  /** When the answering ends, by the service's clock, as far as its messages have told. */
  end?: number
}

/** What a blackboard shows: its saved picture, then the strokes since. */
export interface BoardEntry {
  url?: string
  lines: TimelineEntry<'draw'>[]
}

/** A live stream's addresses in each definition; the three lists are in the same order. */
export interface StreamDefinitions {
  hls: { url: string; quality: string }[]
  flv: { url: string; quality: string }[]
  level: string[]
}
