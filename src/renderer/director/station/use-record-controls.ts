import { bridge } from '@/renderer/common/bridge'
import { RecordMode, TranscodingStatus } from '@/shared/director-constants'
import { useStore } from '@/store'
import { useSessionStorage } from '@vueuse/core'
import { computed, onScopeDispose, ref, toRefs, watch } from 'vue'

/** The lesson window first reports its source after about this many seconds. */
const graceSeconds = 5

/** The station's side of a recording or push: the commands to the lesson window, and the counter. */
export function useRecordControls(lessonId: string) {
  const { state } = useStore()
  const isLive = computed(() => state.director.setting.mode === RecordMode.LIVE)
  /** If this page crashes and is loaded again, the lesson window has gone on recording. */
  const kept = useSessionStorage(`recording-${lessonId}`, {
    isRecording: false,
    pause: false,
    duringTimeCount: 0,
  })
  const { isRecording, pause, duringTimeCount } = toRefs(kept.value)
  const showRecordErr = ref(false)
  const visibleTranscodingTips = ref(false)
  /** The end of a recording waits in memory for room on the disk. */
  const isUnsaved = ref(false)
  /** Without a source there is no file, and so no transcoding that could end the notice. */
  let hasCaptured = isRecording.value && state.director.recordSourceActive
  watch(
    () => state.director.recordSourceActive,
    isActive => (hasCaptured ||= isActive),
  )

  let duringTimer: number | undefined
  const stopCounting = () => window.clearInterval(duringTimer)
  onScopeDispose(stopCounting)

  /** The counter holds while nothing is captured, except up to `grace` seconds. */
  function startCounting(grace = -1): void {
    stopCounting()
    duringTimer = window.setInterval(() => {
      showRecordErr.value = duringTimeCount.value > grace && !state.director.recordSourceActive
      if (!showRecordErr.value) duringTimeCount.value++
    }, 1000)
  }

  if (isRecording.value && !pause.value) startCounting()

  function startRecording(): void {
    isRecording.value = true
    hasCaptured = false
    duringTimeCount.value = 1
    startCounting(graceSeconds)
    bridge.send('start-record-lesson')
  }

  function pauseRecording(): void {
    pause.value = true
    stopCounting()
    bridge.send('pause-record-lesson')
  }

  function resumeRecording(): void {
    pause.value = false
    startCounting()
    bridge.send('resume-record-lesson')
  }

  /** With `keep`, `isRecording` stays set: the window is about to close, and waits for the file. */
  function stopRecording(keep = false): void {
    const isSaved = hasCaptured && state.director.recordDisk !== 'blocked'
    if (isRecording.value && !isLive.value && isSaved) visibleTranscodingTips.value = true
    if (!keep) isRecording.value = false
    stopCounting()
    duringTimeCount.value = 0
    showRecordErr.value = pause.value = false
    bridge.send('end-record-lesson')
  }

  // The lesson window shows the outcome, so the notice must not go on promising one.
  watch(
    () => state.director.setting.transcoding,
    transcoding => {
      const status = transcoding?.status
      const isOver = status === TranscodingStatus.SUCCEEDED || status === TranscodingStatus.FAIL
      if (isOver) visibleTranscodingTips.value = false
      isUnsaved.value = status === TranscodingStatus.FAIL && Boolean(transcoding?.isDiskFull)
    },
  )

  return {
    isLive,
    isRecording,
    pause,
    duringTimeCount,
    showRecordErr,
    visibleTranscodingTips,
    isUnsaved,
    startRecording,
    pauseRecording,
    resumeRecording,
    stopRecording,
  }
}

export type RecordControls = ReturnType<typeof useRecordControls>
