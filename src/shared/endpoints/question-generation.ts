import type { AITaskStatus } from '../service-constants'
import type { ServiceQuestion } from '../records/questions'

interface Task {
  /** Names the presentation. */
  id?: string
}

/** A question of a task: its group, and its position among the group's alternatives. */
interface QuestionOfTask extends Task {
  group: number
  index: number
}

export interface Endpoints {
  /** Whether the user may have questions generated. */
  'GET /v/course_meta/ai_perm': { reply: object; refusal: { msg?: string } }
  'GET /v/course_meta/problem_generate': {
    request: Task
    reply: {
      user_state: AITaskStatus
      task_state: AITaskStatus
      /** The questions so far. */
      result: ServiceQuestion[]
      group_count?: number
    }
  }
  /** `text` is the presentation as markdown. A refusal may come with a text for the user. */
  'POST /v/course_meta/problem_generate': {
    request: Task & { text: string; group?: number }
    reply: object
    refusal: string | null
  }
  'GET /v/course_meta/problem_generate_result': { request: Task; reply: { result: ServiceQuestion[] } }
  'POST /v/course_meta/cancel_problem_generate': { request: Task; reply: object }
  /** The question was inserted into the presentation. */
  'POST /v/course_meta/problem_generate_usage': { request: QuestionOfTask; reply: object }
  'POST /v/course_meta/problem_generate_feedback': {
    request: QuestionOfTask & { feedback: boolean | null }
    reply: object
  }
}
