import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { dispatchShared } from '@/renderer/common/dispatch-shared'
import { useTimers } from '@/renderer/common/use-timers'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import * as calls from '@/renderer/features/meeting/lifecycle/meeting-calls'
import { meetingHeartbeatMixin } from '@/renderer/features/meeting/lifecycle/meeting-heartbeat'
import * as speakers from '@/renderer/features/meeting/lifecycle/speakers'
import { tencentMeetingMixin } from '@/renderer/features/meeting/lifecycle/tencent-meeting-mixin'
import { LessonType } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import { directorSuffixes, type MeetingConfig } from '@/shared/records/meeting'
import { useStore } from '@/store'
import { watch, type Ref } from 'vue'
import { inSpeakingOrder } from '../lesson/frame-mapping'

export type DirectorPage = keyof typeof directorSuffixes

const rejoinDelay = 10_000

/** Takes a director's window into the lesson's meeting. It only watches: its devices stay off. */
export function directorMeetingMixin(
  lessonId: Readonly<Ref<Id>>,
  page: DirectorPage,
  identityId: Ref<Id | undefined>,
) {
  const { state, dispatch } = useStore()
  const { after } = useTimers()
  const heartbeat = page === 'lesson' ? meetingHeartbeatMixin({ isStudent: true }) : undefined
  /** The window is in the lesson, and so belongs in its meeting. */
  let isWanted = false
  /** The last configuration. The store's record may hold the other window's. */
  let own: MeetingConfig = {}
  const meetUid = () => `${identityId.value ?? speakers.localId()}${directorSuffixes[page]}`

  const { initTencentMeeting, stopTencentMeeting } = tencentMeetingMixin({
    ...calls,
    ...speakers,
    localId: meetUid,
    joinedMeeting,
    updateMeetingStatus: change => speakers.updateMeetingStatus(change, after),
    leavedChanel: calls.postLeave,
    stopLocalShare: () => {},
    onlyWatches: true,
    showShare,
    onLost,
    // Nobody else joins with the window's own id, so the media server has only given it up.
    onKicked: onLost,
  })

  async function joinMeeting(): Promise<void> {
    isWanted = true
    const reply = await calls.getMeeting(meetUid())
    if (!reply || !isWanted) return
    const config = (own = { ...own, ...reply })
    // The request has failed, and there is no earlier configuration to go on with.
    if (!config.provider) return void after(rejoinDelay, () => void (isWanted && joinMeeting()))
    if (config.provider === 2) dispatch('setMeetingSDK', 'tencent')
    dispatch('setLocal', meetUid())
    dispatch('setSpeakers', [])
    const otherscreen = takeRunningShare(config)
    await dispatchShared('changeMeeting', { ...config, otherscreen, audio: false, video: false })
    if (sameId(state.lesson?.lessonId, lessonId.value)) void changeLesson({ type: LessonType.INTERACTIVE })
    after(20, () => initTencentMeeting({ ...state.meeting, ...config }))
  }

  /** After a long outage. A programme needs its cameras back without anybody's help. */
  function onLost(): void {
    after(rejoinDelay, () => {
      if (!isWanted) return
      stopTencentMeeting()
      void joinMeeting()
    })
  }

  /** Returns whether somebody else shares a screen. */
  function takeRunningShare({ shareInfo }: MeetingConfig): boolean {
    if (!shareInfo?.shareId) return false
    const { shareId: shareid, shareName: sharename, identityId: uid } = shareInfo
    dispatch('setShareInfo', { shareid, sharename, uid })
    return !sameId(uid, state.user?.identityId) && !sameId(uid, state.user?.id)
  }

  /** The engine may report a share before the socket does. The share frames follow `shareInfo`. */
  function showShare(sharer: Id): void {
    if (sameId(sharer, state.shareInfo?.shareid)) return
    dispatch('setShareInfo', {
      shareid: sharer,
      uid: sharer,
      sharename: speakers.speakerOf(sharer)?.name ?? '',
    })
  }

  async function joinedMeeting(devices: { audio?: boolean; video?: boolean }): Promise<void> {
    const { audio = false, video = false } = devices
    const reply = await calls.postJoin({ audio, video })
    if (!isWanted) return
    if (reply.ok) after(500, () => void getSpeakers())
    if (reply.ok || reply.reason === 'refused') heartbeat?.autoReport()
    else if (reply.isTemporary) after(3000, () => void (isWanted && joinedMeeting(devices)))
  }

  async function getSpeakers(): Promise<void> {
    const { data } = await callService('GET', API.get_talk_list)
    speakers.mergeParticipants(data?.items ?? [])
  }

  function exitInteractive(): void {
    isWanted = false
    heartbeat?.stopReport()
    dispatch('changeMeeting', { otherscreen: false, screen: 0 })
    dispatch('setShareInfo', null)
    stopTencentMeeting()
  }

  // Also for an empty list, or the last speaker would keep a frame after leaving.
  watch(
    () => state.speakers,
    list => dispatch('setActiveSpeakers', inSpeakingOrder(list, state.activeSpeakers)),
  )

  return { joinMeeting, exitInteractive }
}
