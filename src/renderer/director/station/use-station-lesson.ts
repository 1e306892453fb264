import { dispatchShared } from '@/renderer/common/dispatch-shared'
import { useTimers } from '@/renderer/common/use-timers'
import { trtcEngine } from '@/renderer/features/meeting/engine/trtc-engine'
import { sameId } from '@/shared/records/id'
import { useStore } from '@/store'
import { ref, watch } from 'vue'
import { enterWithRetries } from '../meeting/enter-with-retries'
import { useDirectorLesson } from '../meeting/use-director-lesson'

const muteDelay = 3000

/** The station takes part in the lesson to see its cameras. The sound is the lesson window's to play. */
export function useStationLesson(lessonId: string) {
  const { state } = useStore()
  const { after } = useTimers()
  const { checkin, getLesson, getClassRoomMembers, initws, setLessonType, joinMeeting } = useDirectorLesson({
    lessonId: ref(lessonId),
    page: 'station',
  })

  function muteRemoteAudio(): void {
    after(muteDelay, () => (trtcEngine.value ? trtcEngine.value.muteAllRemoteAudio(true) : muteRemoteAudio()))
  }

  // The meeting is joined again with a new engine after a long outage.
  watch(trtcEngine, engine => engine || muteRemoteAudio())

  async function enterLesson(): Promise<boolean> {
    await checkin()
    const lesson = await getLesson()
    if (!lesson) return false
    // The main window may be in another one.
    if (!state.lesson || sameId(state.lesson.lessonId, lessonId)) await dispatchShared('setLesson', lesson)
    initws()
    setLessonType(true)
    muteRemoteAudio()
    await Promise.all([joinMeeting(), getClassRoomMembers()])
    return true
  }

  const joinLesson = () =>
    enterWithRetries(enterLesson).catch(error => console.error('[station] joining the lesson failed:', error))

  return { joinLesson }
}
