import type { ProblemType } from '../constants'
import type { Id } from './id'
import type { Box, SlideProblem } from './problem'

/** What every card of the student's timeline has. */
interface Card {
  /** Its index in the timeline; messages, groups, screenshots and shared boards have none. */
  index?: number
  /** The service's time of the event, in milliseconds since the epoch. */
  time?: number
  /** The message it was built from. */
  event?: Record<string, unknown>
  /** Built from a replay of the whole timeline. */
  isFetch?: boolean
  /** Announced while the lesson runs. */
  isPopup?: boolean
  status?: string
  /** The student has finished it. */
  isComplete?: boolean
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
  message: string
  oriMessage?: string
  notPopup?: boolean
}

export interface SlideCard extends Card, Picture {
  type: 2
  sid: Id
  slideID?: Id
  pageIndex: number
  presentationid: Id
  isTimeline?: boolean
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
  caption?: string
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
  caption?: string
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
  caption?: string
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

/** A live stream's addresses in each definition; the three lists are in the same order. */
export interface StreamDefinitions {
  hls: { url: string; quality: string }[]
  flv: { url: string; quality: string }[]
  level: string[]
}
