import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useStore } from '@/store'
import { changeLesson } from './change-lesson'
import { useLessonSession } from './lesson-session'

/** Gives the lesson the title of its courseware. The service keeps a title that the teacher has typed. */
export function useRenameLesson(): (title: string) => Promise<void> {
  const { state } = useStore()
  const { lessonId } = useLessonSession()

  async function saveLessonTitle(lessonName: string): Promise<void> {
    const reply = await callService('POST', API.teacher.change_lesson_name, {
      lessonId: lessonId.value,
      lessonName,
    })
    if (!reply.ok) console.error('[saveLessonTitle] exception:%s', reply.message)
  }

  return async title => {
    if (!title) return
    if (!state.lessonTitleInfo.title) void saveLessonTitle(title)
    await changeLesson({ title })
  }
}
