import type { Id } from '../records/id'
import type { CardLabel, CommentLines, PenOwner } from '../records/pens'

/** All comment strokes of the teacher on the work of one pen. */
export interface PenRemark {
  /** The pen's serial. */
  device_id: string
  remark_detail: { type: 'hw'; remark: { lines: { coords: CommentLines; pageSerial: string }[] } }
}

export interface Endpoints {
  /** The students of the lesson's classrooms who have a pen. */
  'GET /v/dot_matrix/get_pen_user_info_list': { request: { uv_id: Id; lesson_id: Id }; reply: PenOwner[] }
  /** The printed page with this address. `page_type` 3 is A3. */
  'GET /v/dot_matrix/get_dot_matrix_address_file_url': {
    request: { uv_id: Id; dot_matrix_address: string }
    reply: { url: string; page_type: number }
  }
  /** The pictures of the pages that a problem was answered on, by page address. */
  'POST /v/dot_matrix/dot_matrix_problem': {
    request: { problem_id: Id; export_data: Record<string, string> }
  }
  /** A choice that a student submitted with a device. It counts by `dt`, when that was, in milliseconds since the epoch. */
  'POST /api/v3/vote-machine/answer-lesson-problem': {
    request: { lesson_id: Id; lesson_problem_id: Id; device_id: string; result: string[]; dt: number }
  }
  'POST /api/v3/vote-machine/send-emoji': {
    request: { lesson_id: Id; slide_id: Id; device_id: string; emoji: CardLabel }
  }
  /** Replaces the problem's comments. */
  'POST /api/v3/vote-machine/add-subj-remark': {
    request: { lesson_id: Id; lesson_problem_id: Id; remark_list: PenRemark[] }
  }
}
