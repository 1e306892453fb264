/*
 * Turns the messages of the lesson socket into changes of the store. On opening, the socket
 * announces the window with the token and identity of the check-in, so the check-in has to come
 * first. Later messages switch the lesson type, keep the list of speakers and track who shares a
 * screen.
 */
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { useLessonSocket } from '@/renderer/features/lesson/use-lesson-socket'
import { joinUser, updateSpeaker, userLeave } from '@/renderer/features/meeting/lifecycle/speakers'
import { InteractiveStatus, LessonType } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import type { Ref } from 'vue'

interface CheckedIn {
  lessonId: Readonly<Ref<Id>>
  lessonToken: Ref<string>
  identityId: Ref<Id | undefined>
}

/** The lesson socket of a director's window. It only listens, as a student. */
export function directorSocketMixin({ lessonId, lessonToken, identityId }: CheckedIn) {
  const { state, dispatch } = useStore()
  const { initws, closews, sendMsg, onOpen, onMessages } = useLessonSocket({ lessonId })
  // A message without a uid counts as not from another, and is dropped.
  const isOther = (uid?: Id) => Boolean(uid) && !sameId(uid, state.user?.id)

  function setLessonType(interactive: boolean): void {
    // The store may hold another window's lesson, which must not change its type here.
    if (!sameId(state.lesson?.lessonId, lessonId.value)) return
    void changeLesson({ type: interactive ? LessonType.INTERACTIVE : undefined })
    if (!interactive) dispatch('changeMeeting', { status: InteractiveStatus.HONGUP })
  }

  // Values are read when the socket opens. With identity 5 the userid is 5; without one it is the
  // user's id, or else 0.
  onOpen(() =>
    sendMsg({
      op: 'hello',
      userid: identityId.value ?? state.user?.id ?? 0,
      role: 'student',
      auth: lessonToken.value,
      lessonid: lessonId.value,
      version: 5,
    }),
  )
  onMessages({
    hello({ interactive }) {
      // A hello outside a meeting changes nothing; only `endinteractive` resets the type.
      if (interactive) setLessonType(true)
    },
    startinteractive: () => setLessonType(true),
    endinteractive: () => setLessonType(false),
    userjoin(participant) {
      // Not as "ws": a participant who is listed stays as listed.
      if (isOther(participant.uid)) joinUser(participant, 'SDK')
    },
    userleave({ uid }) {
      if (isOther(uid)) userLeave({ uid })
    },
    // The type becomes the key: type "video" with value false gives `{ video: false }`.
    changedevice: ({ uid, type, value }) => updateSpeaker(uid, { [type]: value }),
    sharescreen({ uid, shareid, sharename }) {
      // The user's own share must not appear as somebody else's.
      if (!isOther(uid)) return
      dispatch('changeMeeting', { otherscreen: true, shareName: sharename })
      dispatch('setShareInfo', { shareid, sharename, uid })
    },
    endsharescreen({ uid }) {
      if (isOther(uid)) dispatch('changeMeeting', { otherscreen: false })
    },
  })

  return { initws, closews, setLessonType }
}
