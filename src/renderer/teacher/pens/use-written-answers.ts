import { eventBus } from '@/renderer/common/event-bus'
import { createQueue } from '@/renderer/common/queue'
import type { StrokeEntry } from '@/shared/records/pens'
import { dpImgDataMixin } from './dp-img-data-mixin'
import { appendStroke, closeStrokeLogs, dpenUserProblemCoordsMap, openStrokeLogs } from './stroke-logs'

/** Records what the class writes on a short-answer problem, and the printed pages that it is written on. */
export function useWrittenAnswers() {
  const { dpImgDataGetImage, dpImgDataSetImagesMap, dpImgDataSave, dpImgDataSaveAndSubmit } = dpImgDataMixin()
  /** The store has one map of pictures, so one problem's is saved before the next one's is loaded. */
  const withImages = createQueue()
  let problemId: string | undefined

  async function open(id: string): Promise<void> {
    await openStrokeLogs(id)
    problemId = id
    void withImages(() => dpImgDataSetImagesMap(id))
  }

  async function close(): Promise<void> {
    const id = problemId
    if (!id) return
    problemId = undefined
    const pages = new Set([...dpenUserProblemCoordsMap.values()].flat().map(entry => entry.pageSerial))
    void withImages(async () => {
      await Promise.all([...pages].map(dpImgDataGetImage))
      await dpImgDataSaveAndSubmit(id)
    })
    await closeStrokeLogs()
  }

  /** Does nothing if no short-answer problem is open. */
  function record(penSerial: string, stroke: StrokeEntry): void {
    if (!problemId) return
    appendStroke(penSerial, stroke)
    const coordinates = JSON.stringify(stroke.coords)
    const val = { penSerial, pageSerial: stroke.pageSerial, coordinates, problemId }
    eventBus.emit('DIGITAL_PEN', { command: 'draw', val })
  }

  // The page of an earlier problem gets the pictures that were saved with it, unless the map is in use.
  eventBus.handle('DIGITAL_PEN_PROBLEM', {
    'subject-problem-visible-change'({ visible, problemId: id }) {
      if (!id || problemId) return
      void withImages(() => (visible ? dpImgDataSetImagesMap(id) : dpImgDataSave(id)))
    },
  })

  return { open, close, record }
}
