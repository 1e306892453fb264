import { bridge } from '@/renderer/common/bridge'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { RecordMode, RecordStatus } from '@/shared/director-constants'
import { useStore } from '@/store'
import { useIntervalFn } from '@vueuse/core'
import { onScopeDispose, readonly, ref, type Ref } from 'vue'
import { DirectorRecorder } from './director-recorder'
import { usePushAddress } from './use-push-address'

const reportInterval = 5000

/**
 * Carries out the station's record commands in their order, and tells the station whether the capture is alive.
 * `isReady` is whether the window has got into the lesson. A command that comes earlier waits for it. Returns whether
 * the window is captured: the station can take it for lost meanwhile.
 */
export function useRecordCommands(isReady: Promise<boolean>): Readonly<Ref<boolean>> {
  const isCaptured = ref(false)
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  const recorder = new DirectorRecorder()
  const { getLiveURL, endLive } = usePushAddress()
  /** Aborted by the end command. */
  let starting = new AbortController()
  let queue: Promise<unknown> = isReady

  const report = () => dispatch('director/setRecordSourceActive', recorder.getRecordActiveStatus())
  const reports = useIntervalFn(report, reportInterval, { immediate: false, immediateCallback: true })
  // The page may have crashed between two pushes, and the station would still show that it is on air.
  report()

  async function startRecord(signal: AbortSignal): Promise<void> {
    const isLive = state.director.setting.mode === RecordMode.LIVE
    if (isLive && recorder.recordStatus === RecordStatus.OPEN) return
    reports.resume()
    const rtmpUrl = isLive ? await getLiveURL(signal) : undefined
    if (signal.aborted || (isLive && !rtmpUrl)) return
    isCaptured.value = true
    await recorder.startRecord({ title: state.director.program?.title ?? '', rtmpUrl })
    report()
  }

  async function endRecord(): Promise<void> {
    await recorder.stopRecorder()
    isCaptured.value = false
    reports.pause()
    report()
    toast({ message: t('director.endrecord'), type: 'success', duration: 3000 })
    await endLive()
  }

  function inTurn(command: () => Promise<void>): void {
    queue = queue.then(async () => (await isReady) && command())
  }

  const subscriptions = [
    bridge.on('start-record-lesson', () => {
      const { signal } = starting
      inTurn(() => startRecord(signal))
    }),
    bridge.on('pause-record-lesson', () => inTurn(() => recorder.pauseRecorder())),
    bridge.on('resume-record-lesson', () => inTurn(() => recorder.resumeRecorder())),
    bridge.on('end-record-lesson', () => {
      starting.abort()
      starting = new AbortController()
      inTurn(endRecord)
    }),
    bridge.on('director-push-failed', ({ recordingId }) => void recorder.rePushStream(recordingId)),
    bridge.on('director-push-stalled', ({ recordingId, isStalled }) =>
      recorder.setPushStalled(recordingId, isStalled),
    ),
  ]
  onScopeDispose(() => subscriptions.forEach(unsubscribe => unsubscribe()))
  return readonly(isCaptured)
}
