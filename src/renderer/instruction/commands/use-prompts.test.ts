// @vitest-environment jsdom
import { request } from '@/renderer/common/request'
import type { Id } from '@/shared/records/id'
import { expect, it, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { usePrompts } from './use-prompts'

it('reads a team’s commands page by page, and drops what comes late for another agent', async () => {
  const total: Record<string, number> = { slow: 1, physics: 51, maths: 50 }
  // Stays a no-op until the mock is asked about agent `slow`; from then on, calling it lets that
  // one reply through.
  let answerSlowly = () => {}
  const asked: number[] = []
  vi.spyOn(request, 'get').mockImplementation(async (_url, params) => {
    const { agent_id, team_id, page } = params as { agent_id: string; team_id?: string; page: number }
    if (agent_id === 'slow') await new Promise<void>(resolve => (answerSlowly = resolve))
    const teams = Object.keys(total).map(id => ({ id, name: id }))
    if (!team_id) return { success: true, data: { id: 1, teams } } as never
    asked.push(page)
    // Page 2 of physics holds min(50, 51 - 50) = 1 command.
    const rest = Math.min(50, total[team_id]! - (page - 1) * 50)
    const results = Array.from({ length: rest }, (_, n) => ({ id: `${team_id}-${page}-${n}`, title: '' }))
    return { success: true, data: { count: total[team_id], results } } as never
  })

  const agentId = ref<Id>('slow')
  const { teams, prompts, choose, more } = effectScope().run(() => usePrompts(agentId))!
  agentId.value = 'quick'
  await vi.waitFor(() => expect(prompts.value).toHaveLength(1))
  // The late reply carries the same teams. If it were accepted, it would open the first team once
  // more and `asked` would gain a page.
  answerSlowly()
  await choose('physics')
  expect(prompts.value).toHaveLength(50)
  await more()
  // Asks for nothing, because 51 is not more than 2 * 50.
  await more()
  expect(prompts.value).toHaveLength(51)
  await choose('maths')
  await more()
  // A count of exactly one full page must not lead to a request for an empty second one.
  expect(prompts.value).toHaveLength(50)
  expect(teams.value).toHaveLength(3)
  expect(asked).toEqual([1, 1, 2, 1])
})
