/*
 * Loads an agent's command teams and then the commands of one team, page by page, into refs that a
 * page can show. A change of agent starts `fetchTeams`, which may go on to `choose` and so to
 * `fetchPage`. Both fetches share one request token, so whichever began last decides the state,
 * and an older answer changes nothing when it arrives.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { AgentCategory } from '@/shared/ai-constants'
import type { InstructionPrompt, InstructionPromptTeam } from '@/shared/records/ai'
import type { Id } from '@/shared/records/id'
import { ref, watch, type Ref } from 'vue'

const pageSize = 50

/**
 * The agent's quick commands, one team at a time. After a failed call, `retry` makes it again. Unless
 * `opensFirst` resolves to false, the first team opens by itself.
 */
export function usePrompts(
  agentId: Readonly<Ref<Id | undefined>>,
  opensFirst: () => boolean | Promise<boolean> = () => true,
) {
  const teams = ref<InstructionPromptTeam[]>([])
  const prompts = ref<InstructionPrompt[]>([])
  const currentTeamId = ref<Id>()
  /** The service has answered for the agent. */
  const isKnown = ref(false)
  const isLoading = ref(false)
  const hasFailed = ref(false)
  let capabilityId: Id = 0
  let nextPage = 1
  let hasMore = false
  /** The newest request. Answers to older ones are dropped. */
  let current = {}

  // Runs at once for an agent that is already known. Without an agent nothing is fetched and the
  // refs keep what they hold.
  watch(agentId, fetchTeams, { immediate: true })

  /** Starts a request, which takes the place of any other. */
  function start(): object {
    isLoading.value = true
    hasFailed.value = false
    return (current = {})
  }

  async function fetchTeams(agent: Id | undefined): Promise<void> {
    if (!agent) return
    const request = start()
    teams.value = []
    prompts.value = []
    isKnown.value = false
    const reply = await callService('GET', API.get_prompt_teams, {
      agent_id: agent,
      category: AgentCategory.LECTURE_ASSISTANT,
    })
    // Checked before any state is touched: `isLoading` now belongs to the newer request, which
    // will lower it itself.
    if (request !== current) return
    isLoading.value = false
    hasFailed.value = !reply.ok
    if (!reply.ok) return console.error('getPromptTeams:', reply.message)
    isKnown.value = true
    teams.value = reply.data.teams
    capabilityId = reply.data.id
    const [first] = teams.value
    // `opensFirst` may take time, and meanwhile the agent may change or a team may be chosen. Both
    // replace the token, so it is compared again after the wait.
    if (first && (await opensFirst()) && request === current) await choose(first.id)
  }

  async function choose(teamId: Id): Promise<void> {
    currentTeamId.value = teamId
    prompts.value = []
    nextPage = 1
    await fetchPage()
  }

  async function fetchPage(): Promise<void> {
    if (!agentId.value || currentTeamId.value === undefined) return
    const request = start()
    // Kept for the lines after the wait, since `choose` may reset `nextPage` meanwhile.
    const page = nextPage
    const reply = await callService('GET', API.get_prompt, {
      agent_id: agentId.value,
      page,
      page_size: pageSize,
      capability_id: capabilityId,
      team_id: currentTeamId.value,
    })
    if (request !== current) return
    isLoading.value = false
    hasFailed.value = !reply.ok
    if (!reply.ok) return console.error('getPrompts:', reply.message)
    prompts.value.push(...reply.data.results)
    // With a count of 51, page 1 gives 51 > 50 and there is more; page 2 gives 51 > 100 and there
    // is not.
    hasMore = reply.data.count > page * pageSize
    nextPage = page + 1
  }

  return {
    isKnown,
    isLoading,
    hasFailed,
    // Once the teams are known, the failed call was for a page. `nextPage` moves on only after a
    // success, so the same page is asked for again.
    retry: () => (isKnown.value ? fetchPage() : fetchTeams(agentId.value)),
    teams,
    prompts,
    currentTeamId,
    choose,
    // Does nothing while a request runs, so repeated calls can't fetch a page twice.
    more: async () => void (hasMore && !isLoading.value && (await fetchPage())),
  }
}
