/*
 * Brings the lesson window up along two independent paths. One stores the scheme with its slides,
 * falling back to the built-in template. The other checks in, reads the lesson, then opens the
 * socket and joins the meeting, and is repeated as a whole until it gets in or the attempts run
 * out. Both work through one `host`, whose identity is set by the check-in and read by the later
 * steps, so their order matters.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { dispatchShared } from '@/renderer/common/dispatch-shared'
import { builtinSeminarTemplate } from '@/shared/builtin-seminar-template'
import { sameId, type Id } from '@/shared/records/id'
import type { Lesson } from '@/shared/records/lesson'
import { useStore } from '@/store'
import { useEventListener } from '@vueuse/core'
import { onBeforeUnmount, ref } from 'vue'
import { logged } from '../common/programs-mixin'
import { useTemplate } from '../common/use-template'
import { enterWithRetries } from '../meeting/enter-with-retries'
import { useDirectorLesson } from '../meeting/use-director-lesson'

const unlinked = { classroomId: 0, classroomName: '', courseId: 0, courseName: '' }

/** Loads the scheme and takes the window into the lesson. Resolves with false if the check-in request fails. */
export function useLessonStart(liveCasterId: number, lessonId: Id): Promise<boolean> {
  const { state, dispatch } = useStore()
  const host = useDirectorLesson({ lessonId: ref(lessonId), page: 'lesson' })

  async function loadProgram(): Promise<void> {
    const call = callService('GET', API.director.get_program_detail, { liveCasterId })
    const reply = await logged('getProgram:', call)
    const { data } = reply
    // An empty slide list counts as none: the scheme keeps its own data and takes the built-in
    // slides.
    if (data?.slides?.length) {
      dispatch('director/setSlides', data.slides)
      dispatch('director/setProgram', data)
      // Needs the stored programme, and returns at once without one.
      await host.getClassRoomMembers()
    } else if (data) {
      dispatch('director/setProgram', { ...data, slides: builtinSeminarTemplate.slides })
    } else if (!reply.ok && reply.reason !== 'refused') {
      // With the scheme's id, or the push address could not be asked for.
      dispatch('director/setProgram', { ...builtinSeminarTemplate, ...unlinked, liveCasterId })
    }
  }

  /** Resolves to whether the lesson could be read. Rejects if the check-in fails. */
  async function enterLesson(): Promise<boolean> {
    // A refusal gives undefined, and the lesson is still read without a token.
    const authorization = await host.checkin()
    // The main window's own lesson would be replaced, and this one ended with it.
    const isOnlyLesson = !state.lesson || sameId(state.lesson.lessonId, lessonId)
    if (authorization && isOnlyLesson) dispatch('setAuth', authorization)
    const lesson = await host.getLesson()
    // False sends the whole entry round again, check-in included.
    if (!lesson) return false
    // Awaited because `setLessonType` below does nothing unless the stored lesson has this
    // window's id.
    if (isOnlyLesson) await dispatchShared('setLesson', lesson)
    host.initws()
    if (lesson.title) document.title = lesson.title
    if (state.classroom && !state.classroom.name && lesson.classroomId) void readClassroom(lesson.classroomId)
    storeIdentity(lesson)
    host.setLessonType(true)
    void host.joinMeeting()
    return true
  }

  async function readClassroom(classroomId: Id): Promise<void> {
    const classroom = await host.getClassroom(classroomId)
    if (classroom) dispatch('setClassroom', classroom)
  }

  function storeIdentity({ teacher }: Lesson): void {
    const { user } = state
    const identityId = host.identityId.value
    // After a refused check-in there is no identity, so neither user nor teacher is stored.
    if (!user || !identityId) return
    const name = teacher && sameId(teacher.identityId, identityId) ? teacher.name : user.name
    dispatch('setUser', { ...user, identityId, name })
    if (teacher) dispatch('setTeacher', teacher)
  }

  // Leaving the meeting also disarms its pending rejoin timers.
  function leave(): void {
    host.closews()
    host.exitInteractive()
  }
  onBeforeUnmount(leave)
  // A window that closes unmounts nothing.
  useEventListener(window, 'pagehide', leave)

  useTemplate()
  void loadProgram()
  // Up to five attempts, with pauses of 1, 2, 4 and 8 s. Only a rejection of the fifth arrives
  // here; a fifth that cannot read the lesson still gives true.
  return enterWithRetries(enterLesson).then(
    () => true,
    (error: Error) => {
      console.error('[checkin] exception:%s', error.message)
      return false
    },
  )
}
