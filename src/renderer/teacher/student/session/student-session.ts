/*
 * Wires up the student's lesson page during its setup. The session and the student's lesson are
 * created and provided first, because the composables called afterwards look them up by
 * themselves. The timeline then feeds the card selection, whose `selectLastCard` goes on to the
 * message handling. `isLoading` is shared: the start clears it, and the ways out read it to hold
 * back lesson links until then.
 */
import { bridge } from '@/renderer/common/bridge'
import { provideLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useStore } from '@/store'
import { onBeforeUnmount, onMounted, ref } from 'vue'
import { useRoute } from 'vue-router'
import { createStudentLesson, provideStudentLesson } from '../student-lesson'
import { studentTimelineMixin } from '../timeline/student-timeline-mixin'
import { useLeaving } from './use-leaving'
import { useLessonStart } from './use-lesson-start'
import { useLessonState } from './use-lesson-state'
import { useOpenCard } from './use-open-card'
import { useTakeOver } from './use-take-over'
import { useTimelineMessages } from './use-timeline-messages'

/** Starts the session of the student's lesson page and provides it to the layers and the cards' pages. */
export function provideStudentSession(lessonId: string) {
  const { dispatch } = useStore()
  const { query } = useRoute()
  const host = provideLessonSession(lessonId)
  const lesson = createStudentLesson(host, String(query['from'] ?? ''))
  provideStudentLesson(lesson)
  dispatch('student/stuReset')
  onBeforeUnmount(() => dispatch('student/stuReset'))
  onMounted(() => {
    // The lesson may have been chosen above PowerPoint.
    bridge.send('set-always-top', { alwaysOnTop: false })
    bridge.send('show-main-win')
  })

  const functionTips = ref('')
  host.onMessages({
    // One text is kept, that of the first notification. An empty list or a first entry without
    // content leaves the earlier tip standing.
    notification({ notifications: [first] }) {
      if (first?.content) functionTips.value = first.content
    },
  })

  const timeline = studentTimelineMixin(lesson)
  const { selectLastCard } = useOpenCard(timeline)
  useTimelineMessages(timeline, selectLastCard)
  useLessonState(host.socket)
  useTakeOver()

  const isLoading = ref(true)
  // Comes before the start, which needs `leaveEndedLesson` for refusals.
  const { closeLesson, leaveEndedLesson } = useLeaving(host, isLoading)
  useLessonStart(host, isLoading, leaveEndedLesson)
  return { ...host, isLoading, functionTips, closeLesson }
}
