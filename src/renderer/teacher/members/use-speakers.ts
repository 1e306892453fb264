/*
 * Applies the meeting messages of a lesson to two lists in the store, the speakers and the
 * members. The uid in a message is looked up among the speakers. Joining, leaving and a speaker's
 * device changes put a new array in place of the speaker list, while leaving, and device changes
 * of somebody who is no speaker, go to the member list.
 */
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { sameId, type Id } from '@/shared/records/id'
import type { Speaker } from '@/shared/records/meeting'
import { useStore } from '@/store'

/** Keeps the store's `speakers` true to who is in the meeting with which devices, as the member list shows it. */
export function useSpeakers(): void {
  const { state, dispatch } = useStore()
  const { onMessages, isMe } = useLessonSession()
  const { t } = useI18n()
  const toast = useToast()

  const speakerOf = (uid: Id) =>
    state.speakers.find(({ id, identityId }) => sameId(id, uid) || sameId(identityId, uid))

  // Finds the entry by reference, so the speaker must come from the current list; otherwise
  // nothing changes.
  function update(speaker: Speaker, changes: Partial<Speaker>): void {
    const speakers = state.speakers.map(other => (other === speaker ? { ...other, ...changes } : other))
    dispatch('setSpeakers', speakers)
  }

  function updateMember(uid: Id, changes: { joined?: boolean; audio?: boolean; video?: boolean }): void {
    const member = state.members.find(({ id }) => sameId(id, uid))
    if (member) dispatch('mergeMembers', [{ ...member, ...changes }])
  }

  onMessages({
    userjoin({ uid, name, avatar, role, video = false, audio = false }) {
      if (isMe(uid)) return
      const known = speakerOf(uid)
      // The devices are left alone: a flag that the message omits is false by default here, and
      // would switch off a device that is on.
      if (known) return update(known, { name, avatar, role })
      const speaker = { id: uid, uid, name, avatar, role, video, audio, active: false, joined: true }
      const teaches = role === 'lecturer' || role === 'collaborator'
      // Those who teach go to the front, the latest first.
      dispatch('setSpeakers', teaches ? [speaker, ...state.speakers] : [...state.speakers, speaker])
    },
    userleave({ uid }) {
      const speaker = speakerOf(uid)
      // For an unknown uid this keeps everybody.
      const others = state.speakers.filter(other => other !== speaker)
      dispatch('setSpeakers', others)
      updateMember(uid, { joined: false })
    },
    changedevice({ uid, type, value }) {
      if (sameId(uid, state.user?.id)) return
      const speaker = speakerOf(uid)
      if (speaker) update(speaker, { [type]: value })
      else updateMember(uid, { [type]: value })
    },
    controldevice({ students }) {
      if (!students) return
      toast({
        type: 'success',
        message: t(students.length > 1 ? 'teacher.othermuted' : 'teacher.thismembermuted'),
      })
    },
  })
}
