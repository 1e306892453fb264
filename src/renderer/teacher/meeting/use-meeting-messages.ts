/*
 * Turns socket messages about members into store changes and toasts. Messages about this client's
 * own joining, leaving and devices are skipped. A member's device state lives with the speakers
 * or, failing that, in the member list, and the current share carries a copy of its sharer's
 * `video`, which has to be refreshed when that device changes.
 */
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { joinUser, speakerOf, updateSpeaker, userLeave } from '@/renderer/features/meeting/lifecycle/speakers'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { sameId } from '@/shared/records/id'
import type { ShareInfo } from '@/shared/records/meeting'
import { useStore } from '@/store'

/** Follows the members, their devices and their screen shares as the lesson socket reports them. */
export function useMeetingMessages(): void {
  const { state, dispatch } = useStore()
  const { onMessages, isMe } = useLessonSession()
  const { t } = useI18n()
  const toast = useToast()

  // The sharer's `video` is read at the moment of the call, so callers must update the speaker
  // first.
  const setShareInfo = (share: ShareInfo) =>
    dispatch('setShareInfo', { ...share, video: speakerOf(share.uid)?.video })

  onMessages({
    userjoin: user => void (isMe(user.uid) || joinUser(user, 'ws')),
    userleave: user => void (isMe(user.uid) || userLeave(user)),
    changedevice({ uid, type, value }) {
      if (isMe(uid)) return
      const member = state.members.find(({ id }) => sameId(id, uid))
      // Speakers take precedence; the member list is changed only for somebody who isn't among
      // them. An unknown `uid` changes neither.
      if (speakerOf(uid)) updateSpeaker(uid, { [type]: value })
      else if (member) dispatch('mergeMembers', [{ ...member, [type]: value }])
      // Has to follow the update above: `setShareInfo` looks the speaker up again and would
      // otherwise copy the old `video`.
      if (state.shareInfo && sameId(state.shareInfo.uid, uid)) setShareInfo(state.shareInfo)
    },
    controldevice({ students }) {
      if (!students) return
      // One student gives the text for a single member, two or more the text for several.
      const message = t(students.length > 1 ? 'teacher.othermuted' : 'teacher.thismembermuted')
      toast({ type: 'success', message })
    },

    sharescreen({ uid, shareid, sharename }) {
      if (isMe(uid)) return
      dispatch('changeMeeting', { otherscreen: true })
      setShareInfo({ shareid, sharename, uid })
    },
    endsharescreen({ uid }) {
      // Clearing `otherscreen` first matters only for another member's share. When the teacher's
      // own share ends while `otherscreen` is set, the share info stays.
      if (uid && !isMe(uid)) dispatch('changeMeeting', { otherscreen: false })
      // The end of the teacher's own share says nothing about the one that has replaced it.
      if (!isMe(uid) || !state.meeting.otherscreen) dispatch('setShareInfo', null)
    },
    alertothershared({ replace_user: name }) {
      // Only a client that is sharing its screen has anything to stop here.
      if (!state.localSharing) return
      dispatch('changeMeeting', { screen: 0 })
      toast({ message: t('meeting.sharestoped', { name }), type: 'info' })
    },
  })
}
