import { signMeetingToken } from '@/shared/meeting-token'
import { sameId } from '@/shared/records/id'
import { lumo } from '../lumo'
import { meetingKey } from '../meeting-key'
import { answer } from './answer'

export function answerMeeting(): void {
  answer(
    'sign-meeting-token',
    ({ roomId, peerId, now }) => {
      const { user, lesson } = lumo.store.state
      if (!sameId(user?.id, peerId) && !sameId(user?.identityId, peerId)) {
        throw new Error('not the signed-in user')
      }
      if (!sameId(lesson?.lessonId, roomId)) throw new Error('not the current lesson')
      return signMeetingToken(meetingKey(), String(roomId), String(peerId), Number(now))
    },
    null,
  )
}
