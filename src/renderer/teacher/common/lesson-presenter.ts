import { checkin } from '@/renderer/features/lesson/lesson-calls'
import { lessonSocketUrl, parseFrame } from '@/renderer/features/lesson/use-lesson-socket'
import { isOldLesson } from '@/shared/endpoints/lessons'
import type { IncomingMessage, OutgoingMessage } from '@/shared/lesson-messages'
import { sameId, type Id } from '@/shared/records/id'
import { CheckinSource } from './lesson-entry'

const answerTimeout = 3000

/** Undefined if the service doesn't answer in time. */
function detectLesson(lessonid: Id): Promise<IncomingMessage<'detectlesson'> | undefined> {
  const question: OutgoingMessage<'detectlesson'> = { op: 'detectlesson', lessonid }
  const socket = new WebSocket(lessonSocketUrl())
  return new Promise<IncomingMessage<'detectlesson'> | undefined>(resolve => {
    socket.onopen = () => socket.send(JSON.stringify(question))
    socket.onmessage = ({ data }) => {
      const message = parseFrame(data, lessonid)
      if (message?.op === 'detectlesson') resolve(message)
    }
    socket.onclose = () => resolve(undefined)
    setTimeout(resolve, answerTimeout)
  }).finally(() => socket.close())
}

/**
 * The name of the colleague who presents a lesson of the user's now, such as a substitute. Empty if there is none, and
 * undefined if the service doesn't say.
 */
export async function presentingColleague(lessonId: Id): Promise<string | undefined> {
  const presenter = await detectLesson(lessonId)
  if (!presenter) return undefined
  if (!presenter.addinuid) return ''
  // The answer names an identity, which only a check-in tells. The window's token stays as it is.
  const { data: own } = await checkin(lessonId, CheckinSource.TEACHING, { takeToken() {} })
  if (!own || isOldLesson(own)) return undefined
  return sameId(own.identityId, presenter.addinuid) ? '' : presenter.addinname
}
