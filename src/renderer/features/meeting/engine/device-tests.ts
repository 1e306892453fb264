/*
 * Starts the microphone, speaker and camera tests, each of which returns its effect scope at once
 * while the device is still being opened. Levels go to `report` and failures to `fail`. Since
 * opening takes time, the callbacks first check whether the scope is still active, and re-enter it
 * to register the meter and the cleanup.
 */
import { meter } from '@/renderer/common/capture/level-meter'
import { effectScope, onScopeDispose, type EffectScope } from 'vue'
import { captureCamera } from '@/renderer/common/capture/capture'
import { useDeviceChoice } from '../devices/device-choice'
import { followCapture } from '@/renderer/common/capture/follow-capture'
import { openMicrophone } from '../devices/microphone'
import { useSpeakerOutput } from '../devices/speaker-output'
import { captureErrorCode, type ReportError } from './capture-errors'
import { EngineError } from './engine-types'
import { VideoView } from './video-view'

// Each test runs in a scope of its own; stopping the scope frees the device.

const speakerReportInterval = 200

/**
 * The scope is detached, so it doesn't end with the component that started the test; whoever
 * receives it must stop it.
 */
function inScope(start: (scope: EffectScope) => void): EffectScope {
  const scope = effectScope(true)
  scope.run(() => start(scope))
  return scope
}

export const testMicrophone = (interval: number, report: (volume: number) => void, fail: ReportError) =>
  inScope(scope => {
    openMicrophone({ onLost: () => fail(EngineError.microphone, 'The microphone is gone') }).then(
      ({ node, close }) => {
        // The test was stopped while the microphone was opening. The scope's cleanup has already
        // run, so the microphone must be closed here.
        if (!scope.active) return close()
        scope.run(() => {
          onScopeDispose(close)
          meter(node, interval, report)
        })
      },
      (error: unknown) => scope.active && fail(captureErrorCode('microphone', error), error),
    )
  })

export const testSpeaker = (soundUrl: string, report: (volume: number) => void, fail: ReportError) =>
  inScope(scope => {
    const choice = useDeviceChoice()
    // `crossOrigin` is set before `src`, so the sound is requested with CORS; otherwise audio from
    // another origin could not be captured for the meter.
    const audio = Object.assign(new Audio(), { crossOrigin: 'anonymous', loop: true, src: soundUrl })
    const context = new AudioContext()
    useSpeakerOutput(audio)
    onScopeDispose(() => {
      audio.pause()
      void context.close()
    })
    audio.play().then(
      () => {
        if (!scope.active) return
        const stream = (audio as HTMLAudioElement & { captureStream(): MediaStream }).captureStream()
        // The captured stream ignores the element's volume.
        const reportHeard = (volume: number) => report(Math.round((volume * choice.speakerVolume) / 100))
        // A measured 50 at a speaker volume of 40 is reported as 20. The volume is read at each
        // report, so moving the slider shows during the test.
        scope.run(() => meter(context.createMediaStreamSource(stream), speakerReportInterval, reportHeard))
      },
      (error: unknown) => scope.active && fail(EngineError.speaker, error),
    )
  })

export const testCamera = (element: HTMLElement, fail: ReportError) =>
  inScope(scope => {
    const choice = useDeviceChoice()
    const view = new VideoView(element, () => scope.stop())
    onScopeDispose(() => view.remove())
    followCapture(
      () => choice.video,
      deviceId => captureCamera(deviceId, 'vga'),
      {
        onTrack: track => view.show(track),
        onError: error => fail(captureErrorCode('camera', error), error),
      },
    )
  })
