import type { BoardStroke } from './board'
import type { Id } from './id'

/** A line of text. With a `code`, clients show their own text for it and fill its placeholders from `replace`. */
interface EventFields {
  type: 'event'
  title: string
  code?: string
  replace?: string[]
}

/** A slide by its id, its page number from 1, and its presentation. */
interface SlideFields {
  sid: Id
  si: number
  pres: Id
}

/** What a timeline entry says, without its time. */
export type TimelineContent =
  | EventFields
  | ({ type: 'slide'; step: number; total: number } & SlideFields)
  | ({ type: 'problem'; prob: Id; limit: number; groupid?: Id } & SlideFields)
  | { type: 'remark'; prob: Id }
  | { type: 'quiz'; quiz: Id; title: string; total: number }
  | {
      type: 'redpacket' | 'updateredpacket'
      redpacket: Id
      count: number
      total: number
      /** The winners, with their amounts in fen. */
      detail: { uid: Id; earning?: number }[]
    }
  | { type: 'post'; postid: Id; anon: boolean }
  | { type: 'share'; cat: 'post'; postid: Id; anon: boolean }
  | { type: 'share'; cat: 'subjective'; pid: Id; spid: Id; anon: boolean }
  | { type: 'share'; cat: 'capture' | 'board'; url: string }
  | { type: 'group'; groupid: Id; teamid?: Id; cat: 'random' | 'free' }
  | { type: 'review'; reviewid: Id; prob: Id }
  | {
      type: 'board'
      /** The service's list has no "close". */
      action: 'new' | 'nav' | 'clear' | 'autosave' | 'close'
      boardid: Id
      devwidth?: number
      devheight?: number
      url?: string
    }
  | ({ type: 'draw'; boardid: Id; duration?: number } & BoardStroke)

/**
 * An item of a lesson's timeline, the history from which students build their cards. Live pushes carry the same
 * records. `dt` is the service's time in milliseconds since the epoch.
 */
export type TimelineEntry<Type extends TimelineContent['type'] = TimelineContent['type']> =
  TimelineContent & {
    type: Type
    dt: number
  }
