/** These reject with a `CallFailure`. */
import { API } from '@/renderer/common/api'
import { callService, unwrap } from '@/renderer/common/call-service'
import type { Id } from '@/shared/records/id'
import type { KeywordAnswer, StudentPost, WordCount } from '@/shared/records/responses'

export type CloudType = 'danmu' | 'post' | 'subject'

/**
 * Accepts any value, such as a raw query parameter, and treats whatever it does not know as danmu.
 */
export const cloudType = (type: unknown): CloudType =>
  type === 'post' || type === 'subject' ? type : 'danmu'

/** Nobody could read a longer one, and fitting it in would freeze the page. */
const maxWordLength = 50

/**
 * A word of exactly 50 UTF-16 units is kept. Filtering preserves the order of the reply, which
 * matters to `weigh`, since it measures all words against the first.
 */
export async function fetchWords(type: CloudType, lessonId: Id, problemId: Id): Promise<WordCount[]> {
  const words = await fetchAllWords(type, lessonId, problemId)
  return words.filter(({ word }) => word.length <= maxWordLength)
}

/**
 * The danmu reply wraps its words in `data`, while the other two are the list itself. Each type
 * uses only its own id: the lesson for danmu, the problem for answers, and none for posts.
 */
async function fetchAllWords(type: CloudType, lessonId: Id, problemId: Id): Promise<WordCount[]> {
  if (type === 'danmu') {
    const reply = await callService('GET', API.teacher.generating_danmu_wordcloud, { lessonId })
    return unwrap(reply)?.data ?? []
  }
  const reply =
    type === 'post'
      ? await callService('GET', API.teacher.generating_tougao_wordcloud)
      : await callService('GET', API.problem.problem_wordcloud, { problem_id: problemId })
  return unwrap(reply) ?? []
}

export async function fetchKeywordDanmus(lessonId: Id, keyword: string) {
  const reply = await callService('GET', API.teacher.get_danmu_wordcloud_detail, { lessonId, keyword })
  return unwrap(reply) ?? []
}

/** A post, or an answer with its `index`. */
export type Card = StudentPost & { index?: number }
/**
 * The common shape lets posts and answers be shown by the same code.
 */
type Cards = Promise<{ count: number; list: Card[] }>

/**
 * The reply is a bare list, so the count is its length.
 */
export async function fetchKeywordPosts(word: string): Cards {
  const list = unwrap(await callService('GET', API.teacher.get_tougao_wordcloud_detail, { word })) ?? []
  return { count: list.length, list }
}

/**
 * Here the count comes with the reply and is not derived from the list. An empty reply gives 0 and
 * no cards.
 */
export async function fetchKeywordAnswers(problem_id: Id, keyword: string): Cards {
  const reply = await callService('GET', API.problem.problem_wordcloud_detail, { problem_id, keyword })
  const { count = 0, list } = unwrap(reply) ?? {}
  return { count, list: (list ?? []).map(cardOf) }
}

/**
 * Flattens an answer into the shape of a post. Only the first picture is used, both full size and
 * as thumbnail, and a missing result gives empty strings. The remaining fields, `index` among
 * them, pass through unchanged.
 */
function cardOf({ result, user, ...answer }: KeywordAnswer): Card {
  const picture = result?.pics?.[0]?.pic ?? ''
  const content = result?.content ?? ''
  return { ...answer, content, picture, thumb: picture, userName: user?.name, userAvatar: user?.avatar }
}
