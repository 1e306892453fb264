/**
 * The service refuses. `code` is what the caller finds in the reply; the HTTP status stays 200 unless
 * callers of that path look at the status instead.
 */
export class ServiceError extends Error {
  readonly status: number
  readonly data: unknown

  constructor(
    readonly code: number,
    message: string,
    { status = 200, data = null }: { status?: number; data?: unknown } = {},
  ) {
    super(message)
    this.status = status
    this.data = data
  }
}

/** A console call with missing or wrong fields. */
export const badRequest = (message: string) => new ServiceError(400, message, { status: 400 })

/** Reply codes that the client handles. */
export const refusal = {
  lessonReported: 10042,
  signedOut: 50000,
  codeExpired: 50001,
  unknownLesson: 50003,
  lessonOver: 50004,
  notAllowed: 50005,
  unknownClassroom: 50016,
  closedClassroom: 50017,
  unbound: 50019,
  fullClassroom: 50021,
  unknownCode: 50023,
  tooOften: 50025,
  answeringOver: 50026,
  notAMember: 50027,
  alreadyAnswered: 50028,
  postWithdrawn: 50032,
  wrongCode: 50046,
  scanOnly: 50070,
  unknownRoom: 50072,
  notCreator: 50073,
  badPushAddress: 50086,
  usedUp: 50091,
  badWord: 50094,
} as const
