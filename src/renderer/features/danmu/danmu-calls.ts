import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import type { Id } from '@/shared/records/id'
import type { ListedDanmu } from '@/shared/records/responses'
import { useStore } from '@/store'
import { ref } from 'vue'

const pageSize = 20

export const sendDanmu = (lessonId: Id, message: string) =>
  callService('POST', API.send_danmu, {
    lessonId,
    message,
    target: '',
    userName: '',
    extra: '',
    requiredCensor: false,
    wordCloud: true,
    showStatus: true,
    fromStart: '50',
  })

interface DanmuPages {
  /** The danmu that are listed already. */
  listed: () => readonly Partial<ListedDanmu>[]
  /** Takes the next older danmu, newest first. */
  add: (page: ListedDanmu[]) => void
}

const idsOf = (danmus: readonly Partial<ListedDanmu>[]) => new Set(danmus.map(({ id }) => String(id)))

/** Loads the lesson's danmu page by page, one request at a time. */
export function useDanmuPages({ listed, add }: DanmuPages) {
  const { state } = useStore()
  const hasMore = ref(true)
  const loaded = ref(false)
  const hasFailed = ref(false)
  let pageNum = 1
  /** So many danmu came again since the last new one. */
  let repeated = 0
  let isPending = false

  async function getDanmuList(): Promise<void> {
    const lessonId = state.lesson?.lessonId
    if (isPending || !lessonId) return
    isPending = true
    if (hasFailed.value && listed().length === 0) loaded.value = false
    const reply = await callService('GET', API.get_danmu_list, { lessonId, pageNum, pageSize })
    isPending = false
    loaded.value = true
    hasFailed.value = !reply.ok
    if (!reply.ok) return console.error('[getDanmuList] exception:%s', reply.message)

    const page = reply.data?.dataList ?? []
    pageNum++
    // Each new danmu moves the pages by one, so a page can repeat what is listed, or hold nothing else.
    const known = idsOf(listed())
    const older = page.filter(({ id }) => !known.has(String(id)))
    repeated = older.length > 0 ? 0 : repeated + page.length
    // A service may also answer with its last page for every number after it.
    hasMore.value = page.length >= pageSize && repeated <= known.size
    if (older.length > 0) add(older)
    else if (hasMore.value) await getDanmuList()
  }

  /** Call it when the list has dropped its oldest danmu, so that they can be loaded again. */
  function onDropped(): void {
    pageNum = Math.floor(listed().length / pageSize) + 1
    hasMore.value = true
  }

  /** The danmu that came while the socket was closed, oldest first. */
  async function getMissed(): Promise<ListedDanmu[]> {
    const lessonId = state.lesson?.lessonId
    if (!lessonId || !loaded.value) return []
    const before = idsOf(listed())
    const missed: ListedDanmu[] = []
    let isLast = false
    for (let page = 1; !isLast; page++) {
      const reply = await callService('GET', API.get_danmu_list, { lessonId, pageNum: page, pageSize })
      const list = reply.data?.dataList ?? []
      missed.push(...list)
      isLast = before.size === 0 || list.length < pageSize || list.some(({ id }) => before.has(String(id)))
    }
    const known = idsOf(listed())
    const isNew = ({ id }: ListedDanmu) => !known.has(String(id)) && known.add(String(id))
    return missed.filter(isNew).toReversed()
  }

  return { hasMore, hasFailed, loaded, getDanmuList, getMissed, onDropped }
}
