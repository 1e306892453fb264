/*
 * Translates the engine's positional event arguments into named values and puts them on the
 * window's event bus, so that components can follow the live without holding the engine. Small
 * factories build the listeners for events that differ only in their command. Warnings go to the
 * console alone, and the channel argument is dropped throughout.
 */
import type { BusMessages } from '@/renderer/common/bus-messages'
import { eventBus } from '@/renderer/common/event-bus'
import { PushStreamError, PushStreamState } from '@/shared/live-engine'
import type { EngineEvents, RtcEngine } from './engine-types'

const publish = (message: BusMessages['LIVE_SETTING']) => eventBus.emit('LIVE_SETTING', message)

/**
 * The order matters: the engine emits volume first and energy second, and the audio tests display
 * the energy.
 */
const level = (command: 'ReportMicVolume' | 'ReportSpeakerVolume') => (volume: number, energy: number) =>
  publish({ command, val: { volume, energy } })

const sharedPicture = (command: `${'Start' | 'Stop'}${'Camera' | 'Mix'}Shm`) => (shmId: string) =>
  publish({ command, val: { shmId } })

/**
 * Takes the event's tuple apart by position, so it must match the order in which device changes
 * are built: id, name, type, state.
 */
const deviceChange =
  (command: `${'Audio' | 'Video'}DeviceStateChanged`) =>
  (...[deviceId, deviceName, deviceType, deviceState]: EngineEvents['audioDeviceStateChanged']) =>
    publish({ command, val: { deviceId, deviceType, deviceState, deviceName } })

/** The events that end with `removeEvents`. The shared pictures still report that they have stopped. */
export const removedEvents = [
  'error',
  'warning',
  'pushStreamStateChanged',
  'reportAudioVolumeIndicationOfMic',
  'reportAudioVolumeIndicationOfSpeakers',
  'getNetworkQuality',
  'getPushStats',
  'onAudioVolumeIndication',
] as const

/** Publishes the engine's events as commands of the window's `LIVE_SETTING` topic. */
export function publishEngineEvents(engine: RtcEngine): void {
  engine.on('error', (_channel, errCode, errMsg) =>
    publish({ command: 'LiveError', val: { errCode, errMsg } }),
  )
  engine.on('warning', (_channel, code, message) => console.log('[live] warning:', code, message))
  engine.on('pushStreamStateChanged', (_channel, state, errCode) => {
    // Every state other than running without an error goes out as `PushStreamError`, even if
    // `errCode` is OK. Listeners have to look at `state` and `errCode` to learn what happened.
    const isRunning = errCode === PushStreamError.OK && state === PushStreamState.RUNNING
    publish({ command: isRunning ? 'PushStreamSuccess' : 'PushStreamError', val: { errCode, state } })
  })
  engine.on('reportAudioVolumeIndicationOfMic', level('ReportMicVolume'))
  // Shares its command with the microphone test above, so listeners cannot tell from the message
  // which of the two measured the level.
  engine.on('onAudioVolumeIndication', level('ReportMicVolume'))
  engine.on('reportAudioVolumeIndicationOfSpeakers', level('ReportSpeakerVolume'))
  engine.on('getNetworkQuality', quality => publish({ command: 'NetworkQuality', val: { quality } }))
  engine.on('getPushStats', (_channel, stats) => publish({ command: 'PushStats', val: { stats } }))
  engine.on('pullVirtualSoundCardInfo', exist =>
    publish({ command: 'PullVirtualSoundCardInfo', val: { exist } }),
  )
  engine.on('shmLocalRenderStarted', sharedPicture('StartCameraShm'))
  engine.on('shmLocalRenderStopped', sharedPicture('StopCameraShm'))
  engine.on('shmLocalMixRenderStarted', sharedPicture('StartMixShm'))
  engine.on('shmLocalMixRenderStopped', sharedPicture('StopMixShm'))
  engine.on('audioDeviceStateChanged', deviceChange('AudioDeviceStateChanged'))
  engine.on('videoDeviceStateChanged', deviceChange('VideoDeviceStateChanged'))
}
