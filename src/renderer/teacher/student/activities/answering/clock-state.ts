/** What a view needs to draw a problem's answer clock. */
export interface ClockState {
  /** Seconds; -1 for no limit. */
  limit: number
  /** The time left as "mm:ss", or a text such as "Time Out". */
  sLeaveTime: string
  /** Ten seconds or less are left. */
  warning: boolean
  /** The time ran out, or the teacher collected the answers. */
  timeOver: boolean
  /** The notice of an extension is showing, and its text. */
  hasNewExtendTime: boolean
  sExtendTimeMsg: string
  /** The answer was sent, or is queued for sending. */
  isComplete: boolean
  /** The service has the answer. */
  isTaken: boolean
}
