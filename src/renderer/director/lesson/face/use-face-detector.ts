import { eventBus } from '@/renderer/common/event-bus'
import { onScopeDispose } from 'vue'
import { FaceDetector } from './face-detector'
import { loadFaceModel, type FaceModel } from './face-model'

/** Answers this window's face requests from the call of the returned function on. */
export function useFaceDetector(): () => void {
  let model: FaceModel | undefined
  let detector: FaceDetector | undefined

  const unsubscribe = eventBus.on('FACE_DETECTION', ({ command, val }) => {
    if (command === 'GetFacePosition') detector?.pushFrame(val.frame)
  })
  onScopeDispose(() => {
    unsubscribe()
    model?.close()
  })

  return () => {
    model = loadFaceModel()
    detector = new FaceDetector(model)
    detector.sendFirstImage()
  }
}
