/*
 * Translates the lesson socket's meeting messages into store changes. The hello message settles
 * the state after a connection, and the later messages change it step by step. Messages about
 * members and shared screens skip the user's own uid, whereas orders to a device count only if
 * they are meant for the user. Switching off is done at once, switching on goes through a
 * question. The flags bandeviceTip and forceMute are left in the store for useStudentRoom, which
 * turns them into notices.
 */
import { bridge } from '@/renderer/common/bridge'
import { useTimers } from '@/renderer/common/use-timers'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { getDeviceStatus } from '@/renderer/features/meeting/lifecycle/meeting-calls'
import { joinUser, updateSpeaker, userLeave } from '@/renderer/features/meeting/lifecycle/speakers'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import { InteractiveStatus, LessonType } from '@/shared/constants'
import type { IncomingMessage } from '@/shared/lesson-messages'
import type { Meeting } from '@/shared/records/meeting'
import type { Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { bansMicrophone, devicesUnder } from '@/renderer/features/meeting/rights'
import { useMeetingOffer } from './use-meeting-offer'

/** Keeps the store's meeting, its members and the teacher's restrictions as the socket reports them. */
export function useMeetingState(): void {
  const { state, dispatch } = useStore()
  const { isMe, onMessages, whileInLesson } = useLessonSession()
  const isOffered = useMeetingOffer()
  const { t } = useI18n()
  const { after } = useTimers()
  const confirm = useOwnConfirm()
  const toast = useToast()
  const change = (changes: Partial<Meeting>) => dispatch('changeMeeting', changes)

  // Going interactive changes only the lesson's type. The way back also hangs up, ends screen
  // sharing in the store and lets the window leave the top.
  function setLessonType(isInteractive: boolean): void {
    void changeLesson({ type: isInteractive ? LessonType.INTERACTIVE : undefined })
    if (isInteractive) return
    change({ status: InteractiveStatus.HONGUP, screen: 0, otherscreen: false })
    dispatch('setLocalSharing', false)
    bridge.send('set-always-top', { alwaysOnTop: false })
    // Comes 50 ms after the hang-up, so watchers of the status still find the student joined.
    // useLivePlayer ends the meeting's heartbeats when this turns false.
    after(50, () => dispatch('student/setHasJoined', false))
  }

  // No link means no meeting: a hello without the field and endtencentinteractive both clear it
  // through the default.
  function setTXMeeting(link = ''): void {
    dispatch('student/setInvitationLink', link)
    dispatch('student/setHasTXMeeting', Boolean(link))
  }

  // An fss value is just stored. For the other type, 0 lifts the ban, and the old value is read
  // before it is overwritten, so that the release is announced only if the microphone had been
  // banned. A value other than 0 counts only if it bans the microphone, and then brings the
  // changes from devicesUnder with it.
  function handleChangeMeetingState({ type, value }: IncomingMessage<'bandevice'>): void {
    if (type === 'fss') change({ fssState: value })
    else if (value === 0) change({ bandevice: 0, bandeviceTip: bansMicrophone(state.meeting.bandevice) })
    else if (bansMicrophone(value)) change({ bandevice: value, bandeviceTip: true, ...devicesUnder(value) })
  }

  /** What the teacher has forbidden or allowed while the socket was closed. */
  async function catchUpOnRights(): Promise<void> {
    const { fsState, fssState } = (await whileInLesson(getDeviceStatus())) ?? {}
    if (fssState !== undefined) change({ fssState })
    // An equal value must not go through the handler: it would set bandeviceTip again, but the
    // watcher on bandevice in useStudentRoom would not run to clear it.
    if (fsState !== undefined && fsState !== state.meeting.bandevice)
      handleChangeMeetingState({ op: 'bandevice', type: 'fs', value: fsState })
  }

  /** Only the user switches a microphone or camera on. */
  function inviteToSwitchOn(device: 'audio' | 'video'): void {
    if (!state.student.hasJoined) return
    confirm({
      data: {
        title: t('common.prompt'),
        message: t(device === 'audio' ? 'student.invitetospeak' : 'student.invitetoshowcamera'),
        confirmText: t('common.shi'),
        cancelText: t('common.fou'),
        showCancel: true,
      },
      // The meeting may have ended meanwhile.
      confirm: () => void (state.student.hasJoined && change({ [device]: true })),
    })
  }

  onMessages({
    hello({ interactive, tencentInteractive }) {
      // Only for a student who is already in the meeting; a new join reads the same rights in
      // joinMeeting.
      if (interactive && state.student.hasJoined) void catchUpOnRights()
      // In a lesson with a live caster a guest gets true here whatever `interactive` says, and the
      // others get false.
      if (isOffered(interactive)) setLessonType(true)
      // The meeting has ended while the socket was down.
      else if (state.lesson?.type === LessonType.INTERACTIVE) setLessonType(false)
      setTXMeeting(tencentInteractive)
    },
    // The message itself says that a meeting runs, hence the fixed true; only non-guests of a
    // lesson with a live caster are then left out.
    startinteractive: ({ lessonid }) => void (lessonid && isOffered(true) && setLessonType(true)),
    endinteractive: ({ lessonid }) => void (lessonid && setLessonType(false)),
    lessonfinished: () => void (state.lesson?.type === LessonType.INTERACTIVE && setLessonType(false)),
    starttencentinteractive: ({ url }) => void (url && setTXMeeting(url)),
    endtencentinteractive: () => setTXMeeting(),

    // The user's own join is handled in useStudentRoom, which compares it with the joins of this
    // device.
    userjoin: user => void (isMe(user.uid) || joinUser(user, 'ws')),
    userleave: user => void (isMe(user.uid) || userLeave(user)),
    changedevice: ({ uid, type, value }) => void (isMe(uid) || updateSpeaker(uid, { [type]: value })),
    controldevice({ uid, type, value }) {
      // One student or several; without any, all.
      const isForMe = !uid || [uid].flat().some(one => isMe(one as Id))
      // A value of false is a valid order to switch off, so only undefined counts as missing.
      if (!type || value === undefined || !isForMe) return
      if (value) return inviteToSwitchOn(type)
      // forceMute is a pulse. Its rise makes useStudentRoom show the notice, and it has to fall
      // again before another rise can be noticed. A second order while it is still up switches the
      // device off without a further notice.
      change({ [type]: false, forceMute: true })
      after(3000, () => change({ forceMute: false }))
    },
    bandevice: handleChangeMeetingState,
    openaudio: ({ user_id }) => void (isMe(user_id) && inviteToSwitchOn('audio')),

    // `otherscreen` stands for somebody else's share, so the user's own must not set it.
    sharescreen({ uid, shareid, sharename }) {
      if (isMe(uid)) return
      change({ otherscreen: true, shareName: sharename })
      dispatch('setShareInfo', { shareid, sharename, uid })
    },
    endsharescreen: ({ uid }) => void (uid && !isMe(uid) && change({ otherscreen: false })),
    // Somebody has taken over the sharing, which matters only to the user whose share is replaced.
    alertothershared({ replace_user: name }) {
      if (!state.localSharing) return
      change({ screen: 0 })
      toast({ message: t('meeting.sharestoped', { name }), type: 'info', duration: 2000 })
    },
  })
}
