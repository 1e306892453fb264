/** Any message of the lesson socket; `op` says which. */
export interface LessonSocketMessage {
  op: string
  lessonid?: string | number
  [field: string]: unknown
}
