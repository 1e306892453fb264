import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { sameId, type Id } from '@/shared/records/id'
import type { ListedPost } from '@/shared/records/responses'
import { useStore } from '@/store'
import { onScopeDispose, ref, shallowRef } from 'vue'
import { fetchPosts, pageSize } from './post-calls'

/** The posts of the wall, page by page. New posts are appended as they arrive. */
export function usePostWall() {
  const { dispatch, subscribe } = useStore()
  const list = shallowRef<ListedPost[]>([])
  /** No request has succeeded yet. */
  const loading = ref(true)
  const hasFailed = ref(false)
  let start: Id = -1
  let hasMore = true
  let isPending = false
  /** A post arrived during the running request, whose reply may lack it. */
  let isStale = false

  async function load(): Promise<void> {
    isPending = true
    isStale = false
    hasFailed.value = false
    const page = await fetchPosts({ start, include: start !== -1 })
    isPending = false
    hasFailed.value = !page
    if (page) {
      const known = new Set(list.value.map(({ tougaoId }) => String(tougaoId)))
      list.value = [...list.value, ...page.items.filter(({ tougaoId }) => !known.has(String(tougaoId)))]
      start = page.items.at(-1)?.tougaoId ?? start
      hasMore = page.responseNum >= pageSize
      loading.value = false
      // The reply begins with the post at `start`, unless that was withdrawn. Then the one before takes its place.
      if (start !== -1 && page.items.length === 0) {
        const at = list.value.findIndex(({ tougaoId }) => sameId(tougaoId, start))
        start = list.value[at - 1]?.tougaoId ?? -1
        isStale = true
      }
    }
    if (isStale) await load()
  }

  function loadMore(): void {
    if (hasMore && !isPending) void load()
  }

  function loadNew(): void {
    if (isPending) isStale = true
    else void load()
  }
  // Not a watcher: two new posts in a row can both be announced as one unread post.
  const stop = subscribe(({ type, payload: unread }) => type === 'setUnread' && unread && loadNew())
  // What was posted while the socket was closed is not announced.
  useLessonSession().onMessages({ hello: loadNew })
  onScopeDispose(() => {
    stop()
    isStale = false
  })

  dispatch('setUnread', 0)
  return { list, loading, hasFailed, loadMore }
}
