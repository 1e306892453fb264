import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { sameId, type Id } from '@/shared/records/id'
import { computed, onScopeDispose, ref } from 'vue'

/** The lesson's running study tasks. */
export function useInstructionTasks() {
  const instructionTasks = ref<{ taskId: Id }[]>([])

  async function getInstructionTaskList(): Promise<void> {
    const { data } = await callService('GET', API.teacher.get_ai_task_list, { status: 1 })
    if (data) instructionTasks.value = data.tasks
  }

  // One may have been published or ended while the socket was closed.
  useLessonSession().onMessages({ hello: () => void getInstructionTaskList() })
  onScopeDispose(
    eventBus.on('LESSON', ({ command, val }) => {
      const tasks = instructionTasks.value
      if (command === 'PUBLISH_INSTRUCTION_TASK') tasks.push(val.task)
      if (command !== 'END_INSTRUCTION_TASK') return
      const index = tasks.findIndex(({ taskId }) => sameId(taskId, val.task.taskId))
      if (index >= 0) tasks.splice(index, 1)
    }),
  )

  return { hasActiveTask: computed(() => instructionTasks.value.length > 0), getInstructionTaskList }
}
