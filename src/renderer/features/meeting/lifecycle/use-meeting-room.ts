import { bridge } from '@/renderer/common/bridge'
import { InteractiveStatus } from '@/shared/constants'
import type { MeetingConfig } from '@/shared/records/meeting'
import { useStore } from '@/store'
import { onScopeDispose, watch } from 'vue'
import { trtcEngine } from '../engine/trtc-engine'
import { localMeetingMixin } from '../sfu/local-meeting-mixin'
import { meetingMixin, type MeetingHooks } from './meeting-mixin'
import { tencentMeetingMixin } from './tencent-meeting-mixin'

interface RoomHooks extends MeetingHooks {
  /** The record's status has become END or HONGUP. */
  endInteractive?: () => unknown
  exitInteractive: () => unknown
}

interface Provider {
  start: (config: MeetingConfig) => unknown
  audio: (on: boolean) => unknown
  video: (on: boolean) => unknown
  screen: (screen: number) => unknown
  attachShare: () => void
  stop: () => unknown
}

/** Runs the engine that `meetingSDK` names, and carries out every change of the `meeting` record on it. */
export function useMeetingRoom(hooks: RoomHooks) {
  const { state, dispatch } = useStore()
  const lifecycle = meetingMixin(hooks)
  const trtc = tencentMeetingMixin(lifecycle)
  const sfu = localMeetingMixin(lifecycle)
  const providers: Partial<Record<string, Provider>> = {
    tencent: {
      start: trtc.initTencentMeeting,
      audio: trtc.setAudioByTencent,
      video: trtc.setVideoByTencent,
      screen: trtc.setScreenShare,
      attachShare: trtc.joinRemoteScreenSharing,
      stop: trtc.stopTencentMeeting,
    },
    local: {
      start: sfu.initLocalMeeting,
      audio: sfu.setAudioLocal,
      video: sfu.setVideoLocal,
      screen: sfu.setShareScreenLocal,
      attachShare: sfu.joinRemoteScreenSharingLocal,
      stop: sfu.stopLocalMeeting,
    },
  }
  let running: Provider | undefined

  function startEngine(config: MeetingConfig): void {
    dispatch('setLocal', lifecycle.localId())
    running = providers[state.meetingSDK]
    void running?.start(config)
  }

  /** Frees the camera and the microphone. Safe to call twice. */
  function stopEngine(): void {
    const provider = running
    running = undefined
    try {
      void provider?.stop()
    } catch (error) {
      console.error('[stopEngine] exception:%s', error)
    }
    lifecycle.stopFollowing()
    dispatch('setSpeakers', [])
    dispatch('setActiveSpeakers', [])
  }

  const switches = { audio: undefined as unknown, video: undefined as unknown }
  for (const device of ['audio', 'video'] as const) {
    watch(
      () => state.meeting[device],
      on => (switches[device] = running?.[device](on)),
    )
  }
  watch(
    () => state.meeting.screen,
    screen => running?.screen(screen),
  )
  watch(
    () => state.meeting.status,
    status => {
      if (status === InteractiveStatus.END) hooks.endInteractive?.()
      if (status === InteractiveStatus.HONGUP) hooks.exitInteractive()
    },
  )

  // The connection restores itself, but whoever opens the computer may be at home.
  onScopeDispose(
    bridge.on('system-resumed', ({ sleptLong }) => {
      if (sleptLong) dispatch('changeMeeting', { audio: false, video: false, screen: 0 })
    }),
  )

  // Each of these can put a new share view on the page.
  watch(
    [
      () => state.meetingLayout,
      () => state.meeting.otherscreen,
      () => state.localSharing,
      () => state.student.videoFullscreen,
    ],
    () => state.meeting.otherscreen && running?.attachShare(),
    { flush: 'post' },
  )
  watch(
    () => state.meetingLayout,
    () => running && lifecycle.getMembers(),
  )

  // The TRTC engine lists the devices for both providers.
  const rereadDevices = () =>
    dispatch('setNormalSet', { devicesUpdateTimes: (state.normalSet.devicesUpdateTimes ?? 0) + 1 })
  watch(
    trtcEngine,
    (engine, _before, onCleanup) => {
      engine?.on('onDeviceChange', rereadDevices)
      onCleanup(() => engine?.off('onDeviceChange', rereadDevices))
    },
    { immediate: true },
  )

  return {
    startEngine,
    stopEngine,
    leavedChanel: lifecycle.leavedChanel,
    /** Resolves when the engine has carried out the latest switches of microphone and camera. */
    devicesSwitched: () => Promise.all(Object.values(switches)),
  }
}
