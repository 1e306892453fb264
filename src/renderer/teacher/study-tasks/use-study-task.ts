import { API } from '@/renderer/common/api'
import type { BusMessages } from '@/renderer/common/bus-messages'
import { callService } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { ulid } from '@/renderer/common/ulid'
import { useTaskDuration } from '@/renderer/features/companion/use-task-duration'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { sameId } from '@/shared/records/id'
import type { InstructionTaskStudent } from '@/shared/records/study-tasks'
import { useStore } from '@/store'
import { computed, ref, watch } from 'vue'
import { useRoute } from 'vue-router'

const pageSize = 10

/** The study task that the route names: its students, their conversations as they grow, and its running time. */
export function useStudyTask() {
  const { state } = useStore()
  const route = useRoute()
  const { duration, handleDuration, handleEndTimer } = useTaskDuration()
  const showFailure = useFailureToast()

  const taskId = ref('')
  const studentList = ref<InstructionTaskStudent[]>([])
  const currStudent = ref<InstructionTaskStudent>()
  const total = ref(0)
  const hasMore = ref(false)
  const endTime = ref(0)
  const isEnd = computed(() => endTime.value > 0)
  let pageIndex = 1
  let taskStart = 0
  const isLoading = ref(false)
  const hasFailed = ref(false)
  const isEnding = ref(false)

  const studentCount = computed(() => state.members.length)
  const finishedCount = computed(() => Math.max(studentList.value.length, total.value))

  /** A student may arrive twice, by a page of the list and by an exchange. The longer conversation is newer. */
  function addStudent(student: InstructionTaskStudent): void {
    const listed = findStudent(student.identityId)
    if (!listed) studentList.value.push(student)
    else if (student.content.length > listed.content.length) listed.content = student.content
    currStudent.value ??= studentList.value[0]
  }

  const findStudent = (id: InstructionTaskStudent['identityId'] | string) =>
    studentList.value.find(({ identityId }) => sameId(identityId, id))

  async function fetchStudentList(): Promise<void> {
    const task = taskId.value
    const page = pageIndex
    isLoading.value = true
    hasFailed.value = false
    const { data, ok } = await callService('GET', API.teacher.get_ai_task_student_list, {
      pageIndex: page,
      pageSize,
      status: '1,2',
      taskId: task,
    })
    if (task !== taskId.value) return
    isLoading.value = false
    hasFailed.value = !ok
    if (!data) return
    data.list.forEach(addStudent)
    taskStart = data.startTime
    // Replies may overtake each other, and nobody who has started leaves the task.
    total.value = Math.max(total.value, data.totalCount)
    hasMore.value = Math.ceil(data.totalCount / pageSize) > page
    if (hasMore.value) pageIndex = page + 1
    if (page > 1) return
    // The socket may have reported the end meanwhile.
    const ended = data.endTime || endTime.value
    if (ended) end(ended)
    else handleDuration((data.currentTime - data.startTime) / 1000)
  }

  // The instruction window may open another task while this one is shown.
  watch(
    () => route.params['taskid'],
    id => {
      if (!id) return
      taskId.value = String(id)
      handleEndTimer()
      duration.value = total.value = 0
      studentList.value = []
      currStudent.value = undefined
      hasMore.value = false
      endTime.value = taskStart = 0
      pageIndex = 1
      void fetchStudentList()
    },
    { immediate: true },
  )

  // Exchanges, and the task's end, may have been missed while the socket was closed.
  useLessonSession().onMessages({
    async hello() {
      if (isEnd.value) return
      const pages = Math.max(1, Math.ceil(studentList.value.length / pageSize))
      pageIndex = 1
      for (let read = 0; read < pages; read++) await fetchStudentList()
    },
  })

  type Exchange = Extract<BusMessages['LESSON'], { command: 'UPDATE_STUDENT_RECORD' }>['val']

  async function handleUpdateUserRecord({ user, content }: Exchange): Promise<void> {
    if (!state.members.some(({ uid }) => sameId(uid, user.id))) return
    const student = findStudent(String(user.id))
    if (student) {
      const answerId = ulid()
      student.content.push(
        { id: ulid(), ask_id: 0, content: content.user },
        { id: answerId, ask_id: answerId, content: content.model },
      )
      return
    }
    const task = taskId.value
    const { data } = await callService('GET', API.teacher.get_ai_task_student_detail, {
      identityId: user.id,
      taskId: task,
    })
    if (!data || task !== taskId.value) return
    addStudent(data)
    // Only the service knows whether the student has just started or is on a page that is still to be read.
    if (hasMore.value) void fetchStudentList()
  }

  function end(time: number): void {
    handleEndTimer()
    endTime.value = time
    if (taskStart) duration.value = (time - taskStart) / 1000
  }

  eventBus.handle('LESSON', {
    UPDATE_STUDENT_RECORD: record => void handleUpdateUserRecord(record),
    END_INSTRUCTION_TASK: ({ task }) => sameId(task.taskId, taskId.value) && end(task.endTime),
  })

  return {
    studentList,
    currStudent,
    studentCount,
    finishedCount,
    isEnd,
    duration,
    isLoading,
    hasFailed,
    isEnding,
    fetchStudentList,
    more: () => void (hasMore.value && !isLoading.value && fetchStudentList()),
    /** The page changes once the lesson's socket reports the end. */
    async handleEndTask(): Promise<void> {
      isEnding.value = true
      const reply = await callService('POST', API.teacher.stop_ai_task, { taskId: Number(taskId.value) })
      isEnding.value = false
      if (!reply.ok) showFailure(reply)
    },
  }
}
