import { eventBus } from '@/renderer/common/event-bus'
import { onScopeDispose } from 'vue'
import { FaceDetector } from './face-detector'
import { loadFaceModel, type FaceModel } from './face-model'

/** Answers this window's face requests from the call of the returned function on. */
export function useFaceDetector(): () => void {
  let model: FaceModel | undefined
  let detector: FaceDetector | undefined

  eventBus.handle('FACE_DETECTION', { GetFacePosition: ({ frame }) => detector?.pushFrame(frame) })
  onScopeDispose(() => model?.close())

  return () => {
    model = loadFaceModel()
    detector = new FaceDetector(model)
    detector.sendFirstImage()
  }
}
