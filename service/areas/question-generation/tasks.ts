import { questionRefusal, type ServiceQuestion } from '@/shared/records/questions'
import { AITaskStatus } from '@/shared/service-constants'
import { ServiceError } from '../../core/errors'
import { perWorld, schedule } from '../../core/state'
import type { World } from '../../core/world'
import type { Person } from '../people/people'
import { composeQuestions } from './compose'

const minLength = 300

interface Task {
  id: string
  owner: number
  text: string
  state: AITaskStatus
  groupCount: number
  /** In the order in which they are released, and how many have been. */
  questions: ServiceQuestion[]
  released: number
  /** What the teacher has done with the questions. */
  used: { group: number; index: number }[]
  feedback: { group: number; index: number; feedback: boolean | null }[]
}

export const generationOf = perWorld(() => ({
  /** Oldest first. */
  tasks: [] as Task[],
  /** Tasks stay in the queue. */
  isHeld: false,
  /** Milliseconds in the queue, and between two questions. */
  pace: 700,
}))

const activeStates: AITaskStatus[] = [AITaskStatus.NOTSTARTED, AITaskStatus.RUNNING]
export const isActive = ({ state }: Task) => activeStates.includes(state)

export const findTask = (world: World, { id: owner }: Person, id: string) =>
  generationOf(world).tasks.findLast(task => task.owner === owner && task.id === id)

/** The user's own state is that of whichever task of theirs is not over. */
export const activeTask = (world: World, { id }: Person) =>
  generationOf(world).tasks.find(task => task.owner === id && isActive(task))

export function startTask(world: World, person: Person, id: string, text: string): void {
  if (activeTask(world, person)) throw new ServiceError(questionRefusal.otherTaskRuns, '已有出题任务')
  const groups = composeQuestions(text)
  if (text.length < minLength || groups.length === 0) {
    throw new ServiceError(questionRefusal.tooLittleText, '课件文字内容过少')
  }
  const task: Task = {
    ...{ id, text, owner: person.id, state: AITaskStatus.NOTSTARTED, released: 0, used: [], feedback: [] },
    groupCount: groups.length,
    // First one question for each part of the presentation, then the alternatives.
    questions: [0, 1, 2].flatMap(n => groups.flatMap(questions => questions[n] ?? [])),
  }
  generationOf(world).tasks.push(task)
  advance(world, task)
}

/** Takes the task a step further after each pause, until it is over. */
function advance(world: World, task: Task): void {
  const generation = generationOf(world)
  schedule(world.discarded, generation.pace, () => {
    if (!isActive(task)) return
    if (task.state === AITaskStatus.RUNNING) task.released++
    else if (!generation.isHeld) task.state = AITaskStatus.RUNNING
    if (task.released >= task.questions.length) task.state = AITaskStatus.COMPLETED
    else advance(world, task)
  })
}
