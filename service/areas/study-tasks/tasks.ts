/*
 * Keeps the study tasks of each lesson and the conversations that students have in them.
 * `publishTask` stores a task and announces it, `exchange` adds a question with its answer, and
 * `endTask` closes it to further questions. Each change is also pushed to the lesson's sockets,
 * while `taskInfo` works out the current state whenever it is asked.
 */
import { sameId, type Id } from '@/shared/records/id'
import { InstructionTaskStatus } from '@/shared/records/study-tasks'
import type { InstructionTaskInfo, InstructionTaskStudent } from '@/shared/records/study-tasks'
import { refusal, ServiceError } from '../../core/errors'
import type { LessonSockets } from '../../core/lesson-sockets'
import { perLesson } from '../../core/state'
import type { World } from '../../core/world'
import { findPrompt } from '../ai-agents/agents'
import { composeReply } from '../ai-agents/compose-reply'
import type { Lesson } from '../lessons/lessons'
import { checkedInStudents } from '../members/members'
import type { Person } from '../people/people'

/** What the students are asked to work on, each in a conversation of their own. */
export interface StudyTask {
  id: number
  name: string
  prompt: string
  /**
   * Passed on to the clients as it came, or -1 if none was given. The task ends through `endTask`,
   * not by this.
   */
  limit: number
  startedAt: number
  endedAt?: number
  /** Those who have started, in that order, by identity id. */
  students: Map<number, InstructionTaskStudent>
}

/**
 * Oldest first. This is the stored array itself, so copy it before reversing or sorting, as the
 * list route does by filtering first.
 */
export const tasksOf = perLesson((): StudyTask[] => [])

export function findTask(lesson: Lesson, id: Id): StudyTask {
  const task = tasksOf(lesson).find(one => sameId(one.id, id))
  if (!task) throw new ServiceError(refusal.notAllowed, '任务不存在')
  return task
}

/**
 * The parts of a route's call that are needed here, so a route can hand over its call as it is.
 */
interface Scene {
  world: World
  sockets: LessonSockets
  lesson: Lesson
}

export function publishTask(
  { world, sockets, lesson }: Scene,
  {
    instructionId,
    taskName,
    limit = -1,
  }: { instructionId: Id; taskName: string; limit?: number | undefined },
): void {
  const prompt = findPrompt(world, instructionId)
  if (!prompt) throw new ServiceError(refusal.notAllowed, '指令不存在')
  // The prompt's text is copied, so the task keeps it even if the prompt is given another text
  // later. An empty name gives way to the prompt's short name.
  const task: StudyTask = {
    id: world.newId(),
    name: taskName || prompt.short_name,
    prompt: prompt.prompt,
    limit,
    startedAt: Date.now(),
    students: new Map(),
  }
  tasksOf(lesson).push(task)
  const it = { instrid: instructionId, task: task.id, dt: task.startedAt, limit }
  sockets.push(lesson.id, { op: 'sendinstr', lessonid: lesson.id, it })
}

/** Ending it twice changes nothing. */
export function endTask({ sockets, lesson }: Scene, task: StudyTask): void {
  // Keeps the first end time and sends `instrfinished` only once.
  if (task.endedAt !== undefined) return
  task.endedAt = Date.now()
  sockets.push(lesson.id, { op: 'instrfinished', lessonid: lesson.id, task: task.id, dt: task.endedAt })
}

/** A student asks, and the model answers. The teachers see it at once. */
export function exchange(
  { world, sockets, lesson }: Scene,
  { identityId, name, avatar }: Person,
  task: StudyTask,
  question: string,
): string {
  // The end of the lesson also closes tasks that nobody has ended.
  if (task.endedAt !== undefined || lesson.endedAt !== undefined)
    throw new ServiceError(refusal.answeringOver, '任务已结束')
  const student = task.students.get(identityId) ?? { identityId, name, avatar, content: [] }
  // Setting a key that is already there does not move it in a Map, so the students stay in the
  // order of their first question.
  task.students.set(identityId, student)
  const answer = composeReply(question, world.host)
  // Drawn before the entries are made, because the answer points to its question by this id.
  const id = world.newId()
  student.content.push(
    { id, ask_id: 0, content: question },
    { id: world.newId(), ask_id: id, content: answer },
  )
  const user = { id: identityId, name, avatar }
  const content = { user: question, model: answer }
  sockets.push(
    lesson.id,
    { op: 'instrmsg', lessonid: lesson.id, task: task.id, user, content },
    { role: 'addin' },
  )
  return answer
}

/**
 * With 12 students checked in, 8 of whom have asked, this gives 8 in process and 4 not started.
 * Whoever asked without checking in counts only as in process.
 */
export function taskInfo({ world, lesson }: Omit<Scene, 'sockets'>, task: StudyTask): InstructionTaskInfo {
  const { id, name, limit, startedAt, endedAt, students } = task
  return {
    taskId: id,
    taskName: name,
    status: endedAt === undefined ? InstructionTaskStatus.RUNNING : InstructionTaskStatus.ENDED,
    startTime: startedAt,
    ...(endedAt !== undefined && { endTime: endedAt }),
    currentTime: Date.now(),
    limit,
    inProcessCount: students.size,
    notStartCount: checkedInStudents(world, lesson).filter(({ identityId }) => !students.has(identityId))
      .length,
  }
}
