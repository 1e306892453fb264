import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import type { PostQuery } from '@/shared/endpoints/posts'

export const pageSize = 20

/** A page of the class's posts. Returns undefined if the request fails. */
export async function fetchPosts(query: Omit<PostQuery, 'type' | 'count'>) {
  const reply = await callService('GET', API.teacher.tougao_list, { ...query, type: 2, count: pageSize })
  if (reply.ok) return { items: reply.data?.items ?? [], responseNum: reply.data?.responseNum ?? 0 }
  console.error('[fetchPosts] exception:%s', reply.message)
  return undefined
}
