import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import type { ShortAnswerResult } from '@/shared/endpoints/problems'
import type { AnswerPage } from '@/shared/endpoints/short-answers'
import type { Id } from '@/shared/records/id'
import { ref, shallowRef } from 'vue'

/** A student's or a team's answer, as a card shows it. */
export interface AnswerEntry {
  index: number
  result?: ShortAnswerResult
  name: string
  avatars: string[]
  time: number
}

const size = 20

function entriesOf(page: AnswerPage): AnswerEntry[] {
  if ('groupInfo' in page && page.groupInfo) {
    return page.resultList.map(({ resultInfo: { index, result, submitTime }, teamInfo }) => ({
      index,
      result,
      name: teamInfo.teamName,
      avatars: teamInfo.memberList.slice(0, 3).map(({ avatar }) => avatar),
      time: submitTime,
    }))
  }
  const list = 'list' in page ? page.list : []
  return list.map(({ user, ...answer }) => ({ ...answer, name: user.name, avatars: [user.avatar] }))
}

/** A problem's answers, page by page. After a failure `loadMore` asks for the same page again. */
export function useAnswerList(problemId: Id) {
  const list = shallowRef<AnswerEntry[]>([])
  /** Until the first page has arrived. */
  const loading = ref(true)
  let hasMore = true
  let isPending = false

  async function loadMore(): Promise<void> {
    if (!hasMore || isPending) return
    isPending = true
    const query = { problem_id: problemId, last_index: list.value.at(-1)?.index ?? -1, size }
    const reply = await callService('GET', API.problem.problem_subj_list, query)
    isPending = false
    if (!reply.ok) return console.error('problem_subj_list:', reply.message)

    const entries = entriesOf(reply.data)
    hasMore = entries.length >= size
    list.value = [...list.value, ...entries]
    loading.value = false
  }

  void loadMore()
  useLessonSession().onMessages({ hello: () => void (loading.value && loadMore()) })
  return { list, loading, loadMore }
}
