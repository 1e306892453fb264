import { randomBytes } from 'node:crypto'
import type { WebSocket } from 'ws'
import { SummaryTaskState } from '@/shared/ai-constants'
import { refusal, ServiceError } from '../../core/errors'
import { perLesson, perWorld } from '../../core/state'
import type { World } from '../../core/world'
import type { Lesson } from '../lessons/lessons'
import { ReceivedSound } from './received-sound'
import { Speaker } from './speaker'

/** What is said in a lesson until the next summary. Its transcription may be interrupted any number of times. */
export interface Task {
  taskId: string
  /** The transcription's own id, which its commands name. */
  transcriptionId: string
  /** Opens the transcription's socket. */
  credential: string
  /** Counts the lesson's tasks from 1. */
  fileIndex: number
  lesson: Lesson
  stoppedAt?: number
  /** The sentences that the client has saved, by their number in the transcription. */
  sentences: Map<number, string>
  sound: ReceivedSound
  /** Says what the console wants to be heard. */
  speaker: Speaker
  sockets: Set<WebSocket>
}

const tasksById = perWorld(() => new Map<string, Task>())
const tasksByLesson = perLesson((): Task[] => [])

/** The tasks of a lesson, oldest first. A summary has a part for each. */
export const speechTasksOf = (lesson: Lesson): readonly Task[] => tasksByLesson(lesson)

export const speechTasksIn = (world: World): Task[] => [...tasksById(world).values()]

export function createTask(world: World, lesson: Lesson): Task {
  const tasks = tasksByLesson(lesson)
  const task: Task = {
    taskId: randomBytes(16).toString('hex'),
    transcriptionId: randomBytes(16).toString('hex'),
    credential: randomBytes(96).toString('base64url'),
    fileIndex: tasks.length + 1,
    lesson,
    sentences: new Map(),
    sound: new ReceivedSound(),
    speaker: new Speaker(),
    sockets: new Set(),
  }
  tasks.push(task)
  tasksById(world).set(task.taskId, task)
  return task
}

export function findTask(world: World, lesson: Lesson, taskId: string): Task {
  const task = tasksById(world).get(taskId)
  if (task?.lesson !== lesson) throw new ServiceError(refusal.notAllowed, '任务不存在')
  return task
}

/** Stopping it twice changes nothing. */
export function stopTask(task: Task): void {
  task.stoppedAt ??= Date.now()
  task.speaker.end()
  for (const socket of task.sockets) socket.close(1000)
}

export function saveSentence(lesson: Lesson, fileIndex: number, contentIndex: number, text: string): void {
  const task = tasksByLesson(lesson)[fileIndex - 1]
  if (!task) throw new ServiceError(refusal.notAllowed, '任务不存在')
  if (text) task.sentences.set(contentIndex, text)
}

const summaryTakes = 2000

/** A summary is made once the task has been stopped, if anything was said. */
export function summaryStateOf({ stoppedAt, sentences }: Task): SummaryTaskState {
  if (stoppedAt === undefined) return SummaryTaskState.NOT_START
  if (!sentences.size) return SummaryTaskState.ERROR
  return Date.now() < stoppedAt + summaryTakes ? SummaryTaskState.CALC : SummaryTaskState.COMPLETED
}
