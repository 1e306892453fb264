import { libraryUrl } from '@/renderer/common/library-url'
import type { FaceBox } from '@/shared/records/face'
import type { ModelReply, ModelRequest } from './face-model.worker'

export interface FaceModel {
  /** The first face in the picture. One call at a time. */
  detect: (picture: HTMLCanvasElement | ImageData) => Promise<FaceBox | null>
  close: () => void
}

/** The model takes multiples of 32. With less it misses somebody who sits back from the camera. */
const pictureWidth = 288

/** The model runs in a worker: the page draws the programme, and must not stall for it. */
export function loadFaceModel(): FaceModel {
  const worker = new Worker(new URL('./face-model.worker.ts', import.meta.url), { type: 'module' })
  const modelUrl = libraryUrl('@vladmandic/face-api/model/')
  let answer: ((reply: ModelReply) => void) | undefined
  let failure: string | undefined
  worker.onmessage = ({ data }: MessageEvent<ModelReply>) => answer?.(data)
  worker.onerror = () => {
    failure = 'The face model did not start.'
    answer?.(failure)
  }

  async function detect(source: HTMLCanvasElement | ImageData): Promise<FaceBox | null> {
    const picture = await createImageBitmap(source, { resizeWidth: pictureWidth, resizeQuality: 'medium' })
    const reply = await new Promise<ModelReply>(resolve => {
      if (failure) return resolve(failure)
      answer = resolve
      worker.postMessage({ picture, modelUrl } satisfies ModelRequest, [picture])
    })
    if (typeof reply === 'string') throw new Error(reply)
    return reply
  }

  return { detect, close: () => worker.terminate() }
}
