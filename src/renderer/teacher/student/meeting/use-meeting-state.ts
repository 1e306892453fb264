import { bridge } from '@/renderer/common/bridge'
import { useTimers } from '@/renderer/common/use-timers'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import { InteractiveStatus, LessonType } from '@/shared/constants'
import type { IncomingMessage } from '@/shared/lesson-messages'
import { sameId } from '@/shared/records/id'
import type { Meeting } from '@/shared/records/meeting'
import { useStore } from '@/store'

/** Keeps the store's meeting, its members and the teacher's restrictions as the socket reports them. */
export function useMeetingState(): void {
  const { state, dispatch } = useStore()
  const { checkin, isMe, onMessages } = useLessonSession()
  const { t } = useI18n()
  const { after } = useTimers()
  const confirm = useOwnConfirm()
  const toast = useToast()
  const change = (changes: Partial<Meeting>) => dispatch('changeMeeting', changes)

  function setLessonType(isInteractive: boolean): void {
    void changeLesson({ type: isInteractive ? LessonType.INTERACTIVE : undefined })
    if (isInteractive) return
    change({ status: InteractiveStatus.HONGUP, screen: 0 })
    dispatch('setLocalSharing', false)
    bridge.send('set-always-top', { alwaysOnTop: false })
    after(50, () => dispatch('student/setHasJoined', false))
  }

  function setTXMeeting(link = ''): void {
    dispatch('student/setInvitationLink', link)
    dispatch('student/setHasTXMeeting', Boolean(link))
  }

  function joinUser({
    uid,
    name,
    avatar,
    role,
    video = false,
    audio = false,
  }: IncomingMessage<'userjoin'>): void {
    const media = state.meetingSDK === 'local' && { audioConsumer: null, videoConsumer: null }
    const speaker = { id: uid, uid, name, avatar, role, video, audio, active: false, ...media }
    const { speakers } = state
    const place = speakers.findIndex(({ id }) => sameId(id, uid))
    if (place >= 0) dispatch('setSpeakers', speakers.with(place, speaker))
    else dispatch('setSpeakers', role === 'teacher' ? [speaker, ...speakers] : [...speakers, speaker])
  }

  function changeMeetingStatus({ uid, type, value }: IncomingMessage<'changedevice'>): void {
    const place = state.speakers.findIndex(({ id, identityId }) => sameId(id, uid) || sameId(identityId, uid))
    const speaker = state.speakers[place]
    if (!speaker || speaker[type] === value) return
    dispatch('setSpeakers', state.speakers.with(place, { ...speaker, [type]: value }))
  }

  /** `bandevice` 1 and 2 bind everybody, 3 and 4 spare observers; 2 and 4 also ban the camera. */
  function handleChangeMeetingState({ type, value }: IncomingMessage<'bandevice'>): void {
    const bindsMe = (ban: number) =>
      [1, 2].includes(ban) || ([3, 4].includes(ban) && !state.student.observerMode)
    if (type === 'fss') change({ fssState: value })
    else if (value === 0)
      change({ bandevice: 0, ...(bindsMe(state.meeting.bandevice) && { bandeviceTip: true }) })
    else if (bindsMe(value)) {
      change({ bandevice: value, bandeviceTip: true, audio: false, ...(value % 2 === 0 && { video: false }) })
    }
  }

  onMessages({
    hello({ interactive, tencentInteractive }) {
      if (interactive || (state.lesson?.hasLiveCaster && checkin.isGuest)) setLessonType(true)
      setTXMeeting(tencentInteractive)
    },
    startinteractive: ({ lessonid }) => void (lessonid && setLessonType(true)),
    endinteractive: ({ lessonid }) => void (lessonid && setLessonType(false)),
    lessonfinished: () => void (state.lesson?.type === LessonType.INTERACTIVE && setLessonType(false)),
    starttencentinteractive: ({ url }) => void (url && setTXMeeting(url)),
    endtencentinteractive: () => setTXMeeting(),

    userjoin(message) {
      if (!isMe(message.uid)) return joinUser(message)
      if (!state.student.hasJoined) return
      // A second join of this account comes from another device.
      dispatch(state.isLocalJoin ? 'setIsBanned' : 'setIsLocalJoin', true)
    },
    userleave({ uid }) {
      if (isMe(uid)) return
      dispatch(
        'setSpeakers',
        state.speakers.filter(({ id }) => !sameId(id, uid)),
      )
    },
    changedevice: changeMeetingStatus,
    controldevice({ uid, type, value }) {
      if (!type || value === undefined || (uid !== undefined && !isMe(uid))) return
      change({ [type]: value, forceMute: true })
      after(3000, () => change({ forceMute: false }))
    },
    bandevice: handleChangeMeetingState,
    openaudio({ user_id }) {
      if (!isMe(user_id) || !state.student.hasJoined) return
      confirm({
        data: {
          title: t('common.prompt'),
          message: t('student.invitetospeak'),
          confirmText: t('common.shi'),
          cancelText: t('common.fou'),
          showCancel: true,
        },
        confirm: () => change({ audio: true }),
      })
    },

    sharescreen({ uid, shareid, sharename }) {
      if (isMe(uid)) return
      change({ otherscreen: true, shareName: sharename })
      dispatch('setShareInfo', { shareid, sharename, uid })
    },
    endsharescreen: ({ uid }) => void (uid && !isMe(uid) && change({ otherscreen: false })),
    alertothershared({ replace_user: name }) {
      if (!state.localSharing) return
      change({ screen: 0 })
      toast({ message: t('meeting.sharestoped', { name }), type: 'info', duration: 2000 })
    },
  })
}
