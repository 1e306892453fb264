import { bridge } from '@/renderer/common/bridge'
import { RecordMode, TranscodingStatus } from '@/shared/director-constants'
import type { RecordingOutcome } from '@/shared/records/director'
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
  async function stopRecording(keep = false): Promise<RecordingOutcome> {
    const isFile = isRecording.value && !isLive.value
    if (!keep) isRecording.value = false
    stopCounting()
    duringTimeCount.value = 0
    showRecordErr.value = pause.value = false
    const outcome = await bridge.invoke('end-record-lesson')
    visibleTranscodingTips.value ||= isFile && outcome === 'saved'
    return outcome
  }

  // The lesson window shows the outcome, so the notice must not go on promising one.
  watch(
    () => state.director.setting.transcoding,
    transcoding => {
      const status = transcoding?.status
      const isOver = status === TranscodingStatus.SUCCEEDED || status === TranscodingStatus.FAIL
      if (isOver) visibleTranscodingTips.value = false
    },
  )

  return {
    isLive,
    isRecording,
    pause,
    duringTimeCount,
    showRecordErr,
    visibleTranscodingTips,
    startRecording,
    pauseRecording,
    resumeRecording,
    stopRecording,
  }
}

export type RecordControls = ReturnType<typeof useRecordControls>
