import type { Id } from './id'

/** A comment that flies over the class screen: pushed ones carry `danmu` and `danmuid`, listed ones the rest. */
export interface DanmuMessage {
  danmu?: string
  danmuid?: Id
  message?: string
  id?: Id
  /** Fetched again, not sent just now. */
  isFetch?: boolean
}

/** How often students reacted to a slide with one of the six emoji. */
export interface EmojiCount {
  slideid: Id
  emoji: number
  count: number
}

export interface ReceivedEmojiCount extends EmojiCount {
  /** When it was received, in milliseconds since the epoch. */
  dt: number
  /** Display state: 1 shown, 3 bumped. */
  status?: number
}

export interface StudentPost {
  tougaoId?: Id
  content?: string
  picture?: string
  thumb?: string
  video?: { url: string; thumb?: string }
  userName?: string
  userAvatar?: string
  createTime?: string | number
  is_team?: boolean
  team_name?: string
  is_group?: boolean
  anon?: boolean
}

export type ListedDanmu = Required<Pick<DanmuMessage, 'id' | 'message'>>
export type ListedPost = StudentPost & { tougaoId: Id }

export interface WordCount {
  word: string
  num: number
}

/** A short answer that contains a word of the cloud. */
export interface KeywordAnswer extends Pick<StudentPost, 'is_team' | 'team_name' | 'createTime'> {
  /** Its position among the problem's answers. */
  index: number
  result?: { content?: string; pics?: { pic: string }[] }
  user?: { name?: string; avatar?: string }
}
