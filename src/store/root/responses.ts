import type { danmuwndStates } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import type { DanmuMessage, ReceivedEmojiCount, StudentPost } from '@/shared/records/responses'
import { setters } from '../setters'

/** Every window and the state file hold a copy of the list, so it must not grow for a whole lesson. */
const maxDanmus = 1000

export interface ResponsesState {
  /** Danmu are on for the lesson. */
  danmuStatus: boolean
  /** Received in this lesson, in order of arrival, and the last one. */
  danmus: DanmuMessage[]
  danmu: DanmuMessage | null
  /** Shown in detail on the class screen. */
  postDanmu: DanmuMessage | null
  /** Danmu fly across the screen. */
  rollDanmu: boolean
  danmuWindowStatus: danmuwndStates
  speed: number
  /** Number of student posts not read yet. */
  unread: number
  postList: StudentPost[]
  /** Ids of the posts shared in this lesson. */
  postShareList: Id[]
  /** The last reaction, and the latest of every slide and emoji. */
  emoji: ReceivedEmojiCount | null
  emojis: ReceivedEmojiCount[]
  visibleEmoji: boolean
}

export const responsesState = (): ResponsesState => ({
  danmuStatus: false,
  danmus: [],
  danmu: null,
  postDanmu: null,
  rollDanmu: true,
  danmuWindowStatus: 0,
  speed: 180,
  unread: 0,
  postList: [],
  postShareList: [],
  emoji: null,
  emojis: [],
  visibleEmoji: false,
})

export const responsesMutations = {
  ...setters<ResponsesState>()({
    setDanmuStatus: 'danmuStatus',
    setDanmus: 'danmus',
    setPostDanmu: 'postDanmu',
    setRollDanmu: 'rollDanmu',
    setDanmuWindowStatus: 'danmuWindowStatus',
    setUnread: 'unread',
    setPostList: 'postList',
    setEmojis: 'emojis',
    setVisibleEmoji: 'visibleEmoji',
  }),
  setDanmu(state: ResponsesState, danmu: DanmuMessage) {
    state.danmu = danmu
    state.danmus.push(danmu)
    if (state.danmus.length > maxDanmus) state.danmus = state.danmus.slice(-maxDanmus / 2)
  },
  setPostShare(state: ResponsesState, post?: Id | null) {
    if (post) state.postShareList.push(post)
  },
  setEmoji(state: ResponsesState, emoji: ReceivedEmojiCount) {
    state.emoji = emoji
    const place = state.emojis.findIndex(
      other => sameId(other.slideid, emoji.slideid) && sameId(other.emoji, emoji.emoji),
    )
    if (place < 0) state.emojis.push(emoji)
    else state.emojis[place] = emoji
    state.visibleEmoji = true
  },
}
