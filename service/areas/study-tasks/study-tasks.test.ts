/*
 * Follows one study task from publishing to its end, with a simulated class doing the asking. The
 * teacher's socket shows the messages and the HTTP lists show the state, and both must agree. The
 * class has to be running before the task is sent, because its students react to the `sendinstr`
 * message.
 */
import type { IncomingMessage } from '@/shared/lesson-messages'
import type { InstructionPrompt, InstructionPromptTeam } from '@/shared/records/ai'
import type { InstructionTaskInfo, InstructionTaskStudent } from '@/shared/records/study-tasks'
import { expect, it } from 'vitest'
import { control, inLesson, useService } from '../../test-service'

useService()

const path = '/api/v3/lesson/ai-task'

it('has students work on a task until it ends', async () => {
  const { caller, line, lessonid } = await inLesson('陈志远', 'addin')
  const get = async <Data>(address: string) => (await caller.get<Data>(address)).data
  const { results: agents } = await get<{ results: { agent_id: number; category: number }[] }>(
    '/c27/online_courseware/lmr/agent/category_permission/',
  )
  const agent = agents.find(({ category }) => category === 3)!.agent_id
  const prompts = '/c27/online_courseware/agent/prompt/'
  const { id, teams } = await get<{ id: number; teams: InstructionPromptTeam[] }>(
    `${prompts}category_teams/?agent_id=${agent}&category=3`,
  )
  const { results } = await get<{ results: InstructionPrompt[] }>(
    `${prompts}?agent_id=${agent}&capability_id=${id}&team_id=${teams[0]!.id}&page=1&page_size=50`,
  )
  const { id: instructionId, title: taskName } = results[0]!

  // A mean pause of 20 ms instead of the default 20 seconds lets the conversations grow within the
  // polling time.
  await control('class', { lessonId: lessonid, students: 12, behaviours: ['studying'], studyPause: 20 })
  await caller.post(`${path}/send`, { instructionId, taskName, hasEndBtn: 0, limit: -1 })
  // The call that sends a task returns no id, so it is taken from the message.
  const { it: sent } = (await line.next('sendinstr')) as unknown as IncomingMessage<'sendinstr'>
  const exchange = await line.next('instrmsg')
  expect(exchange).toMatchObject({ task: sent.task, content: { user: expect.stringContaining('知识点') } })

  const list = () =>
    get<{ list: InstructionTaskStudent[]; totalCount: number }>(
      `${path}/student-list?taskId=${sent.task}&pageIndex=1&pageSize=10&status=1,2`,
    )
  // Each of the 12 students joins with a chance of 0.85, about 10 in all, so more than 5 leaves
  // room for bad luck.
  await expect.poll(async () => (await list()).totalCount).toBeGreaterThan(5)
  const [first] = (await list()).list
  // A question has `ask_id` 0, and its answer has the id of the question.
  expect(first!.content.slice(0, 2).map(({ ask_id }) => ask_id === 0)).toEqual([true, false])

  await caller.post(`${path}/stop`, { taskId: sent.task })
  await line.next('instrfinished')
  const { tasks } = await get<{ tasks: InstructionTaskInfo[] }>(`${path}/list?status=0`)
  expect(tasks).toMatchObject([{ taskName, status: 2 }])
  const { totalNum } = await get<{ totalNum: number }>('/api/v3/lesson/checkin-list')
  // The two counts divide the students who have checked in: those with a conversation and those
  // without.
  expect(tasks[0]!.inProcessCount + tasks[0]!.notStartCount).toBe(totalNum)
  expect(await get(`${path}/list?status=1`)).toEqual({ tasks: [] })
})
