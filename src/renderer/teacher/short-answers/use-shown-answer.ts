import { API } from '@/renderer/common/api'
import { callService, type CallResult } from '@/renderer/common/call-service'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import type { ShortAnswerResult } from '@/shared/endpoints/problems'
import type { SingleAnswer, TeamSubmission } from '@/shared/endpoints/short-answers'
import type { Id } from '@/shared/records/id'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'

export interface AnswerDetail {
  /** The answer's number within the problem. */
  index: number
  /** Its position in the team's history, if that is what the page steps through. */
  historyIndex?: number
  user?: { name: string; avatar: string }
  team_name?: string
  content: string
  picture?: string
  submitTime?: number
  /** Of a team's answer: its neighbours. */
  extra?: { nextIndex?: number | null; lastIndex?: number | null }
}

const contentOf = (result?: Partial<ShortAnswerResult>) => ({
  content: result?.content ?? '',
  picture: result?.pics?.[0]?.pic,
})

function detailOf(index: number, answer: SingleAnswer): AnswerDetail {
  if ('teamInfo' in answer && answer.groupInfo) {
    const { resultInfo, teamInfo, extra = {} } = answer
    const { result, submitTime } = resultInfo
    return { index, ...contentOf(result), team_name: teamInfo.teamName, submitTime, extra }
  }
  const { user, submitTime, ...result } = answer as Exclude<SingleAnswer, { teamInfo: unknown }>
  return { index, ...contentOf(result), user, submitTime }
}

/**
 * The answer on the class screen, and the steps to its neighbours. `detail` changes only when an answer has arrived,
 * so its number always belongs to what the class sees.
 */
export function useShownAnswer(problemId: () => Id) {
  const detail = shallowRef<AnswerDetail>()
  /** There is no answer to show yet. */
  const hasFailed = ref(false)
  const showFailure = useFailureToast()
  const totalCount = ref(0)
  let historyList: TeamSubmission[] = []
  /** Replies to all but the latest request are dropped. */
  let latest = 0
  onScopeDispose(() => latest++)

  async function showAnswer(index: number): Promise<void> {
    const request = ++latest
    const reply = await callService('GET', API.problem.problem_subj_result, {
      problem_id: problemId(),
      index,
    })
    if (request !== latest) return
    void getCount()
    if (reply.data) detail.value = detailOf(index, reply.data)
    tellFailure(reply)
  }

  function tellFailure(reply: CallResult<unknown>): void {
    hasFailed.value = !detail.value
    if (detail.value && !reply.ok) showFailure(reply)
  }

  async function getCount(): Promise<void> {
    const reply = await callService('GET', API.problem.subj_list_count, { problem_id: problemId() })
    if (reply.ok) totalCount.value = Number(reply.data?.count) || 0
  }

  async function showHistory(index: number, teamId: Id, position: number): Promise<void> {
    const request = ++latest
    const query = { problem_id: problemId(), team_id: teamId }
    const reply = await callService('GET', API.problem.get_group_history_list, query)
    if (request !== latest) return
    if (reply.data?.list[position]) {
      historyList = reply.data.list
      showHistoryEntry(index, position)
    }
    tellFailure(reply)
  }

  function showHistoryEntry(index: number, historyIndex: number): void {
    const { user, result, submitTime } = historyList[historyIndex]!
    detail.value = { index, historyIndex, user, ...contentOf(result), submitTime }
  }

  /** Undefined where there is no neighbour. Answers run from the newest to the oldest, so "next" counts down. */
  function stepTo(direction: 'next' | 'previous'): (() => void) | undefined {
    if (!detail.value) return undefined
    const { index, historyIndex, extra } = detail.value
    const isNext = direction === 'next'
    if (historyIndex !== undefined) {
      const position = historyIndex + (isNext ? 1 : -1)
      return historyList[position] && (() => showHistoryEntry(index, position))
    }
    const ofTeam = isNext ? extra?.nextIndex : extra?.lastIndex
    const ofStudent = isNext ? index > 0 && index - 1 : index < totalCount.value - 1 && index + 1
    const neighbour = extra ? ofTeam : ofStudent
    return typeof neighbour === 'number' ? () => void showAnswer(neighbour) : undefined
  }

  return {
    detail,
    hasFailed,
    showAnswer,
    showHistory,
    showNext: computed(() => stepTo('next')),
    showPrevious: computed(() => stepTo('previous')),
  }
}
