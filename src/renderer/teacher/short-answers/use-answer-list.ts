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
  /** 0 or unset for a student without a team. */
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

/**
 * A problem's answers: page by page, newest first, and then those that come meanwhile. No card ever moves, or a click would
 * open another student's answer before the class.
 */
export function useAnswerList(problemId: Id) {
  /** By team or number: a team's new answer takes the place of its earlier one. */
  const answers = new Map<Id, AnswerEntry>()
  const list = shallowRef<AnswerEntry[]>([])
  /** Until the first page has arrived. */
  const loading = ref(true)
  /** The first page could not be read. */
  const hasFailed = ref(false)
  let hasMore = true

  function add(page: AnswerEntry[]): void {
    for (const entry of page) answers.set(entry.team ? `team ${entry.team}` : entry.index, entry)
    list.value = [...answers.values()]
  }

  async function fetchAfter(last_index = -1): Promise<AnswerEntry[] | undefined> {
    const query = { problem_id: problemId, last_index, size }
    const reply = await callService('GET', API.problem.problem_subj_list, query, config)
    if (reply.ok) return entriesOf(reply.data)
    console.error('problem_subj_list:', reply.message)
    return undefined
  }

  /** After a failure it asks for the same page again. */
  const loadMore = oneAtATime(async () => {
    const oldest = Math.min(...list.value.map(({ index }) => index))
    const page = hasMore && list.value.length > 0 && (await fetchAfter(oldest))
    if (!page) return
    hasMore = page.length >= size
    add(page)
  })

  const refresh = oneAtATime(async () => {
    const listed = new Set(list.value.map(({ index }) => index))
    const newest: AnswerEntry[] = []
    let page: AnswerEntry[] | undefined
    do {
      page = await fetchAfter(newest.at(-1)?.index)
      if (!page) return void (hasFailed.value = loading.value)
      newest.push(...page)
    } while (listed.size > 0 && page.length >= size && !page.some(({ index }) => listed.has(index)))

    if (listed.size === 0) hasMore = page.length >= size
    add(newest)
    loading.value = hasFailed.value = false
  })

  useIntervalFn(() => void refresh(), refreshInterval, { immediateCallback: true })
  return { list, loading, hasFailed, refresh, loadMore }
}
