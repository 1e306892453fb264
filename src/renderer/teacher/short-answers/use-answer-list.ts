import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import type { ShortAnswerResult } from '@/shared/endpoints/problems'
import type { AnswerPage } from '@/shared/endpoints/short-answers'
import type { Id } from '@/shared/records/id'
import { useIntervalFn } from '@vueuse/core'
import { ref, shallowRef } from 'vue'

/** A student's or a team's answer, as a card shows it. */
export interface AnswerEntry {
  index: number
  team?: Id | undefined
  result?: ShortAnswerResult
  name: string
  avatars: string[]
  time: number
}

const size = 20
const refreshInterval = 3000
/** A call on a connection that has died must not hold up the next ones for long. */
const config = { timeout: 10_000 }

function entriesOf(page: AnswerPage): AnswerEntry[] {
  if ('groupInfo' in page && page.groupInfo) {
    return page.resultList.map(({ resultInfo: { index, result, submitTime }, teamInfo }) => ({
      index,
      team: teamInfo.teamId,
      result,
      name: teamInfo.teamName,
      avatars: teamInfo.memberList.slice(0, 3).map(({ avatar }) => avatar),
      time: submitTime,
    }))
  }
  const list = 'list' in page ? page.list : []
  return list.map(({ user, ...answer }) => ({ ...answer, name: user.name, avatars: [user.avatar] }))
}

/** A call while `load` is running returns the running one. */
function oneAtATime(load: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | undefined
  return () => (running ??= load().finally(() => (running = undefined)))
}

/** A problem's answers, newest first: page by page, and those that come meanwhile. */
export function useAnswerList(problemId: Id) {
  const list = shallowRef<AnswerEntry[]>([])
  /** Until the first page has arrived. */
  const loading = ref(true)
  /** The first page could not be read. */
  const hasFailed = ref(false)
  let hasMore = true

  async function fetchAfter(last?: AnswerEntry): Promise<AnswerEntry[] | undefined> {
    const query = { problem_id: problemId, last_index: last?.index ?? -1, size }
    const reply = await callService('GET', API.problem.problem_subj_list, query, config)
    if (reply.ok) return entriesOf(reply.data)
    console.error('problem_subj_list:', reply.message)
    return undefined
  }

  /** After a failure it asks for the same page again. */
  const loadMore = oneAtATime(async () => {
    const page = hasMore && list.value.length > 0 && (await fetchAfter(list.value.at(-1)))
    if (!page) return
    hasMore = page.length >= size
    list.value = [...list.value, ...page]
  })

  const refresh = oneAtATime(async () => {
    const listed = new Set(list.value.map(({ index }) => index))
    const newest: AnswerEntry[] = []
    let page: AnswerEntry[] | undefined
    do {
      page = await fetchAfter(newest.at(-1))
      if (!page) return void (hasFailed.value = loading.value)
      newest.push(...page)
    } while (listed.size > 0 && page.length >= size && !page.some(({ index }) => listed.has(index)))

    if (listed.size === 0) hasMore = page.length >= size
    // Also without those that their teams have replaced since.
    const oldest = newest.at(-1)?.index ?? Infinity
    const teams = new Set(newest.flatMap(({ team }) => team || []))
    const isLeft = ({ index, team }: AnswerEntry) => index < oldest && !(team && teams.has(team))
    list.value = [...newest, ...list.value.filter(isLeft)]
    loading.value = hasFailed.value = false
  })

  useIntervalFn(() => void refresh(), refreshInterval, { immediateCallback: true })
  return { list, loading, hasFailed, refresh, loadMore }
}
