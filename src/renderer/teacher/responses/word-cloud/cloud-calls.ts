/** These return undefined if the request fails. */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import type { Id } from '@/shared/records/id'
import type { KeywordAnswer, StudentPost, WordCount } from '@/shared/records/responses'

export type CloudType = 'danmu' | 'post' | 'subject'

export const cloudType = (type: unknown): CloudType =>
  type === 'post' || type === 'subject' ? type : 'danmu'

export async function fetchWords(
  type: CloudType,
  lessonId: Id,
  problemId: Id,
): Promise<WordCount[] | undefined> {
  if (type === 'danmu') {
    const reply = await callService('GET', API.teacher.generating_danmu_wordcloud, { lessonId })
    return reply.ok ? (reply.data?.data ?? []) : logged('fetchWords', reply)
  }
  const reply =
    type === 'post'
      ? await callService('GET', API.teacher.generating_tougao_wordcloud)
      : await callService('GET', API.problem.problem_wordcloud, { problem_id: problemId })
  return reply.ok ? (reply.data ?? []) : logged('fetchWords', reply)
}

export async function fetchKeywordDanmus(lessonId: Id, keyword: string) {
  const reply = await callService('GET', API.teacher.get_danmu_wordcloud_detail, { lessonId, keyword })
  return reply.ok ? (reply.data ?? []) : logged('fetchKeywordDanmus', reply)
}

/** A post, or an answer with its `index`. */
export type Card = StudentPost & { index?: number }
type Cards = Promise<{ count: number; list: Card[] } | undefined>

export async function fetchKeywordPosts(word: string): Cards {
  const list = (await callService('GET', API.teacher.get_tougao_wordcloud_detail, { word })).data
  return list ? { count: list.length, list } : undefined
}

export async function fetchKeywordAnswers(problem_id: Id, keyword: string): Cards {
  const { data } = await callService('GET', API.problem.problem_wordcloud_detail, { problem_id, keyword })
  return data ? { count: data.count, list: (data.list ?? []).map(cardOf) } : undefined
}

function cardOf({ result, user, ...answer }: KeywordAnswer): Card {
  const picture = result?.pics?.[0]?.pic ?? ''
  const content = result?.content ?? ''
  return { ...answer, content, picture, thumb: picture, userName: user?.name, userAvatar: user?.avatar }
}

function logged(operation: string, { message }: { message: string }): undefined {
  console.error(`[${operation}] exception:%s`, message)
  return undefined
}
