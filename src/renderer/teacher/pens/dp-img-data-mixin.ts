import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import type { PaperImage } from '@/shared/records/board'
import type { Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { cloneFnJSON } from '@vueuse/core'
import { computed } from 'vue'
import { lessonDB } from './lesson-database'

/** The window's running lookups, by page address. */
const inFlight = new Map<string, Promise<void>>()

const imagesOf = (problemId: Id) => lessonDB.imagesDataMap.where('problemId').equals(String(problemId))

/** The printed pages behind the pens' strokes, for the problem in view. No function here rejects. */
export function dpImgDataMixin() {
  const { state, dispatch } = useStore()
  const deviceImagesMap = computed(() => state.device.imagesMap)
  const universityId = () => state.university?.universityId ?? ''

  function setEntry(address: string, entry: PaperImage): void {
    dispatch('device/setImagesMap', { ...deviceImagesMap.value, [address]: entry })
  }

  async function lookUp(address: string): Promise<void> {
    setEntry(address, 'UNKNOWN')
    const { data } = await callService('GET', API.device.get_dot_matrix_address_file_url, {
      uv_id: universityId(),
      dot_matrix_address: address,
    })
    setEntry(address, data?.url ? { httpURL: data.url, pageType: data.page_type } : 'FAILED')
  }

  /** Makes sure that the map has the page's picture. Callers at the same time share one lookup. */
  async function dpImgDataGetImage(address: string): Promise<void> {
    if (!address || typeof deviceImagesMap.value[address] === 'object') return
    if (!inFlight.has(address)) {
      inFlight.set(
        address,
        lookUp(address).finally(() => inFlight.delete(address)),
      )
    }
    await inFlight.get(address)
  }

  async function dpImgDataSetImagesMap(problemId: Id): Promise<void> {
    try {
      dispatch('device/setImagesMap', (await imagesOf(problemId).first())?.imagesMap ?? {})
    } catch (error) {
      console.error('imagesDataMap:', error)
    }
  }

  async function dpImgDataSave(problemId: Id): Promise<void> {
    const imagesMap = cloneFnJSON(deviceImagesMap.value) as Record<string, PaperImage>
    try {
      await lessonDB.transaction('rw', lessonDB.imagesDataMap, async () => {
        const updated = await imagesOf(problemId).modify({ imagesMap })
        if (!updated) await lessonDB.imagesDataMap.add({ problemId: String(problemId), imagesMap })
      })
    } catch (error) {
      console.error('imagesDataMap:', error)
    }
  }

  async function dpImgDataSubmit(problem_id: Id, export_data: Record<string, string>): Promise<void> {
    const params = { uv_id: universityId(), problem_id }
    const body = { problem_id, export_data }
    const reply = await callService('POST', API.problem.dot_matrix_problem, body, { params })
    if (!reply.ok) console.error('dot_matrix_problem:', reply.message)
  }

  async function dpImgDataSaveAndSubmit(problemId: Id): Promise<void> {
    const pages = Object.entries(deviceImagesMap.value).map(
      ([address, entry]) => [address, typeof entry === 'object' ? entry.httpURL : entry] as const,
    )
    if (pages.length === 0) return
    void dpImgDataSubmit(problemId, Object.fromEntries(pages))
    await dpImgDataSave(problemId)
  }

  return { deviceImagesMap, dpImgDataGetImage, dpImgDataSetImagesMap, dpImgDataSave, dpImgDataSaveAndSubmit }
}
