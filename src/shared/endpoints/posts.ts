import type { Id } from '../records/id'
import type { ListedPost, StudentPost } from '../records/responses'

export interface PostQuery {
  /** The post after which the page continues; -1 for the first page. */
  start: Id
  /** 1: the caller's own posts. 2: all posts, for teachers. */
  type: 1 | 2
  count: number
  /** 1 asks for the posts before `start`, nearest first. */
  direction?: 0 | 1
  /** The post `start` itself is part of the reply. */
  include?: boolean
}

export interface Endpoints {
  'GET /api/v3/lesson/tougao/list': {
    request: PostQuery
    reply: { items: ListedPost[]; responseNum: number; totalNum: number }
  }
  'GET /api/v3/lesson/tougao/detail': { request: { tougaoId: Id }; reply: ListedPost }
  /** By the post's position in the lesson, as add-ins before version 5 name it. */
  'GET /api/v3/lesson/tougao/detail/index': { request: { tougaoIndex: Id }; reply: ListedPost }
  'POST /api/v3/lesson/tougao/delete': { request: { tougaoId: Id } }
  'POST /api/v3/lesson/tougao/add': {
    request: { content: string; picture: string; video?: StudentPost['video'] }
    reply: { tougaoId: Id }
  }
}
