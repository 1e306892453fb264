import { provideRefusal } from '@/renderer/common/refusal'
import { useI18n } from '@/renderer/ui/i18n'
import { sameId, type Id } from '@/shared/records/id'
import type { ListedPost } from '@/shared/records/responses'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { fetchPosts } from './post-calls'

/** The shown post and its neighbours. `onShown` is called for every showing, also after a reload. */
export function usePostsAround(onShown: (post: ListedPost) => void) {
  const list = shallowRef<ListedPost[]>([])
  const detail = shallowRef<ListedPost>()
  const hasFailed = ref(false)
  const refusal = provideRefusal(hasFailed)
  const { t } = useI18n()
  const activeIndex = computed(() =>
    list.value.findIndex(post => sameId(post.tougaoId, detail.value?.tougaoId)),
  )
  /** The post that is shown or on its way. */
  let wanted: Id | undefined
  /** Only the newest load counts. */
  let loads = 0
  onScopeDispose(() => loads++)

  function show(post: ListedPost): void {
    wanted = post.tougaoId
    detail.value = post
    onShown(post)
  }

  async function loadAround(id = wanted): Promise<void> {
    if (id === undefined) return
    wanted = id
    hasFailed.value = false
    const load = ++loads
    const start = String(id)
    const reply = await fetchPosts({ start, direction: 0, include: true })
    const later = reply?.items ?? []
    if (load !== loads) return
    // The teacher has stepped to another post meanwhile, and its neighbours are wanted too.
    if (wanted !== id) return loadAround()
    const post = later.find(({ tougaoId }) => sameId(tougaoId, id))
    if (!post) {
      wanted = detail.value?.tougaoId ?? id
      hasFailed.value = true
      refusal.value = reply && t('student.postrecalled')
      return
    }

    // The known earlier posts stay until the second reply, so that "previous" does not flicker.
    const at = list.value.findIndex(({ tougaoId }) => sameId(tougaoId, id))
    list.value = [...list.value.slice(0, Math.max(at, 0)), ...later]
    show(post)
    const earlier = await fetchPosts({ start, direction: 1, include: false })
    if (load === loads && earlier) list.value = [...earlier.items.toReversed(), ...later]
  }

  const neighbour = (by: 1 | -1) => list.value[activeIndex.value + by]

  function step(by: 1 | -1): void {
    const post = neighbour(by)
    if (post) show(post)
  }

  return { detail, hasFailed, neighbour, step, loadAround }
}
