import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { untilAnswered, whileWanted } from '@/renderer/common/until-answered'
import { sameId } from '@/shared/records/id'
import { useStore } from '@/store'
import { watch } from 'vue'

const usualRatio = 0.5625

/** Keeps the template of the open scheme in the store, and with it the shape in which the slides are drawn. */
export function useTemplate(): void {
  const { state, dispatch } = useStore()
  const currentId = () => state.director.program?.templateId

  watch(
    currentId,
    async (templateId, _, onCleanup) => {
      let isOpen = true
      onCleanup(() => (isOpen = false))
      // The station goes on with the editor's.
      if (templateId && sameId(state.director.template?.templateId, templateId)) return
      dispatch('director/setTemplate', null)
      dispatch('director/setViewportRatio', usualRatio)
      if (!templateId) return
      const { data } = await untilAnswered(
        () => callService('GET', API.director.preview_template, { templateId }),
        whileWanted(() => isOpen),
      )
      if (!data) return
      dispatch('director/setTemplate', data)
      const ratio = data.height / data.width
      if (ratio > 0 && Number.isFinite(ratio)) dispatch('director/setViewportRatio', ratio)
    },
    { immediate: true },
  )
}
