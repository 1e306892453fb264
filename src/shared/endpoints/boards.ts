import type { NoData } from '.'
import type { Id } from '../records/id'

export interface Endpoints {
  'POST /api/v3/lesson/share/create_board_cover': { request: NoData; reply: { boardId: Id } }
  /** A picture of the board, which replaces its strokes so far for students who come later. */
  'POST /api/v3/lesson/share/save_board_cover': {
    request: { boardId: Id; proxyData: { lessonid: Id; boardid: Id; url: string; localdt: number } }
  }
}
