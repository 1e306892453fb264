import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { useStore } from '@/store'
import { useDeviceChoice } from '../devices/device-choice'
import type { EngineEvents } from '../engine/engine-types'
import { ownShareSource } from '../share-source'
import { switchTexts } from '../switch-texts'
import type { MeetingLifecycle } from './meeting-mixin'

export type MeetingHost = Omit<MeetingLifecycle, 'stopFollowing' | 'getMembers' | 'forceMute'>

/** An engine or the SFU's client. Each resolves with false if the capture could not be started. */
interface Room {
  setMicrophone: (on: boolean) => Promise<unknown>
  setCamera: (on: boolean) => Promise<unknown>
  setScreenShare: (sourceId: string | null) => Promise<unknown>
}

/** The user's own devices and screen share in the meeting, with either provider. */
export function useOwnMedia(host: MeetingHost) {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  const choice = useDeviceChoice()
  let room: Room | undefined
  /** What the service was last told. A switch that failed goes back to this without a word. */
  let announced = { audio: false, video: false }

  /** From now on, switches are carried out. */
  function enter(entered: Room): void {
    room = entered
    announced = { ...state.meeting }
  }

  /** After every join, which has told the service what is on. */
  async function restore(): Promise<void> {
    const { audio, video, screen } = (announced = { ...state.meeting })
    await Promise.all([
      audio && switchDevice('audio', true),
      video && switchDevice('video', true),
      screen && setScreenShare(screen),
    ])
  }

  async function switchDevice(type: 'audio' | 'video', wanted: boolean): Promise<void> {
    const used = room
    if (!used) return
    const isDone = (await (type === 'audio' ? used.setMicrophone(wanted) : used.setCamera(wanted))) !== false
    if (room !== used) return
    if (!isDone) dispatch('changeMeeting', { [type]: false })
    const value = wanted && isDone
    if (announced[type] === value) return
    announced[type] = value
    host.updateMeetingStatus({ id: host.localId(), type, value })
    void host.changeDeviceStatus({ [type]: value })
    if (isDone) toast({ message: t(switchTexts[type][value ? 'on' : 'off']), type: 'success' })
  }

  async function setScreenShare(screen: number): Promise<void> {
    const used = room
    const source = screen ? (ownShareSource.value ?? state.shareInfo) : undefined
    if (!used || (screen && !source?.id)) return
    const isDone = (await used.setScreenShare(source ? String(source.id) : null)) !== false
    if (room !== used) return
    if (!source) return endOwnShare()
    if (!isDone) return dispatch('changeMeeting', { screen: 0 })
    choice.systemAudio = Boolean(state.meeting.screenAudio)
    const sharer = { shareId: Number(host.localId()), shareName: state.user?.name ?? '' }
    void host.startShare({ ...sharer, type: String(source.type), width: 0, height: 0 })
    dispatch('setLocalSharing', true)
  }

  function endOwnShare(): void {
    choice.systemAudio = false
    if (!state.localSharing) return
    void host.endShare()
    dispatch('setLocalSharing', false)
  }

  function onCaptureLost(kind: EngineEvents['onCaptureLost'][0]): void {
    if (kind === 'screen') host.stopLocalShare()
    else dispatch('changeMeeting', { [kind]: false })
  }

  function leave(): void {
    room = undefined
    endOwnShare()
  }

  /** The room has closed by itself. */
  function onExitRoom(reason: EngineEvents['onExitRoom'][0]): void {
    // Or the share would start again by itself when the room is back.
    dispatch('changeMeeting', { screen: 0 })
    leave()
    if (reason === 'kicked') host.onKicked?.()
    void host.leavedChanel()
    dispatch('setIsLocalJoin', false)
    if (reason === 'failed') host.onLost?.()
  }

  const isInRoom = () => room !== undefined

  return { enter, restore, switchDevice, setScreenShare, onCaptureLost, leave, onExitRoom, isInRoom }
}
