/*
 * Tracks which study tasks are running, so that callers can tell whether there is one. A `hello`
 * or a caller's request fetches the whole list, and lesson events add or remove single tasks in
 * between.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { sameId, type Id } from '@/shared/records/id'
import { computed, ref } from 'vue'

/** The lesson's running study tasks. */
export function useInstructionTasks() {
  const instructionTasks = ref<{ taskId: Id }[]>([])

  async function getInstructionTaskList(): Promise<void> {
    const { data } = await callService('GET', API.teacher.get_ai_task_list, { status: 1 })
    // A reply without data keeps the list as it is.
    if (data) instructionTasks.value = data.tasks
  }

  // One may have been published or ended while the socket was closed.
  useLessonSession().onMessages({ hello: () => void getInstructionTaskList() })
  eventBus.handle('LESSON', {
    PUBLISH_INSTRUCTION_TASK: ({ task }) => instructionTasks.value.push(task),
    END_INSTRUCTION_TASK({ task }) {
      const index = instructionTasks.value.findIndex(({ taskId }) => sameId(taskId, task.taskId))
      // For an unknown task the index is -1, and `splice(-1, 1)` would remove the last one.
      if (index >= 0) instructionTasks.value.splice(index, 1)
    },
  })

  return { hasActiveTask: computed(() => instructionTasks.value.length > 0), getInstructionTaskList }
}
