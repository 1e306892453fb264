/*
 * Types the requests that read a lesson's danmu page by page and send a new one.
 */
import type { Id } from '../records/id'
import type { ListedDanmu } from '../records/responses'

export interface Endpoints {
  /** Newest first; pages are counted from 1. */
  'GET /api/v3/lesson/danmu/lesson/get': {
    request: { lessonId: Id; pageNum: number; pageSize: number }
    /**
     * Holds no total, so the number of pages can't be told from it.
     */
    reply: { dataList: ListedDanmu[] }
  }
  'POST /api/v3/lesson/danmu/send': {
    request: {
      lessonId: Id
      message: string
      target: string
      userName: string
      extra: string
      requiredCensor: boolean
      wordCloud: boolean
      showStatus: boolean
      fromStart: string
    }
  }
}
