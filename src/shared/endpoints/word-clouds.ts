import type { Id } from '../records/id'
import type { KeywordAnswer, ListedDanmu, ListedPost, WordCount } from '../records/responses'

/** Word counts come in falling order. A detail lists the messages that contain a word. */
export interface Endpoints {
  /** The danmu cloud starts again; the danmu stay in their list. */
  'POST /api/v3/lesson/danmu/wordcloud/clean': { request: { lessonId: Id } }
  'GET /api/v3/lesson/danmu/wordcloud/list': { request: { lessonId: Id }; reply: { data: WordCount[] } }
  'GET /api/v3/lesson/danmu/wordcloud/detail': {
    request: { lessonId: Id; keyword: string }
    reply: ListedDanmu[]
  }
  'GET /api/v3/lesson/tougao/wordcloud': { reply: WordCount[] }
  'GET /api/v3/lesson/tougao/wordcloud/detail': { request: { word: string }; reply: ListedPost[] }
  'GET /api/v3/lesson/problem/wordcloud': { request: { problem_id: Id }; reply: WordCount[] }
  'GET /api/v3/lesson/problem/wordcloud/detail': {
    request: { problem_id: Id; keyword: string }
    reply: { count: number; list: KeywordAnswer[] }
  }
}
