import { eventBus } from '@/renderer/common/event-bus'
import { sameId } from '@/shared/records/id'
import { useStore } from '@/store'
import { onScopeDispose, watch } from 'vue'
import { dpImgDataMixin } from '../dp-img-data-mixin'
import { readStrokeLogs } from '../stroke-logs'
import { useProblemView } from './problem-view'

/** Keeps `memberPageSerialMap`, the pages that each pen has written on, also those from before the page opened. */
export function useWrittenPages(): void {
  const { state, dispatch } = useStore()
  const { view } = useProblemView()
  const { dpImgDataGetImage } = dpImgDataMixin()
  const pagesOf = (penSerial: string) => view.value.memberPageSerialMap[penSerial] ?? []

  function setPages(penSerial: string, pages: string[]): void {
    dispatch('device/setMemberPageSerialMap', { ...view.value.memberPageSerialMap, [penSerial]: pages })
  }

  watch(
    () => state.device.problemId,
    async problemId => {
      const logs = problemId ? await readStrokeLogs(problemId) : []
      if (!sameId(problemId, state.device.problemId)) return
      for (const [penSerial, log] of logs) {
        const pages = [...log.map(entry => entry.pageSerial), ...pagesOf(penSerial)]
        setPages(penSerial, [...new Set(pages)].filter(Boolean))
      }
    },
    { immediate: true },
  )

  onScopeDispose(
    eventBus.on('DIGITAL_PEN', ({ val: { penSerial, pageSerial } }) => {
      if (!penSerial || !pageSerial || pagesOf(penSerial).includes(pageSerial)) return
      setPages(penSerial, [...pagesOf(penSerial), pageSerial])
      void dpImgDataGetImage(pageSerial)
    }),
  )
}
