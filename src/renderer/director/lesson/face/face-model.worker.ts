import { hasGpu } from '@/renderer/common/has-gpu'
import type { FaceBox } from '@/shared/records/face'
import { env, nets, tf, TinyFaceDetectorOptions, type Environment } from '@vladmandic/face-api'

export interface ModelRequest {
  picture: ImageBitmap
  /** The folder of the model's files. */
  modelUrl: string
}

/** The first face, null if there is none, or an error message. */
export type ModelReply = FaceBox | null | string

let loaded: Promise<void> | undefined

/** The library's types leave these out. */
const engine = tf as typeof tf & {
  setBackend: (name: string) => Promise<boolean>
  io: { loadWeights: (manifest: unknown, folder: string) => Promise<Record<string, never>> }
}

async function load(modelUrl: string): Promise<void> {
  // The library knows pages and Node, but not workers. For tensors it only compares its input with these classes.
  const classes = { Canvas: OffscreenCanvas, Image: ImageBitmap, Video: VideoFrame, ImageData }
  env.setEnv(classes as unknown as Environment)
  if (!hasGpu() || !(await engine.setBackend('webgl'))) await engine.setBackend('cpu')
  const manifest: unknown = await (
    await fetch(`${modelUrl}tiny_face_detector_model-weights_manifest.json`)
  ).json()
  nets.tinyFaceDetector.loadFromWeightMap(await engine.io.loadWeights(manifest, modelUrl))
}

async function detect({ picture, modelUrl }: ModelRequest): Promise<FaceBox | null> {
  await (loaded ??= load(modelUrl))
  const { width, height } = picture
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  context.drawImage(picture, 0, 0)
  const pixels = tf.browser.fromPixels(context.getImageData(0, 0, width, height))
  const options = new TinyFaceDetectorOptions({ inputSize: width, scoreThreshold: 0.5 })
  const [face] = await nets.tinyFaceDetector.locateFaces(pixels, options).finally(() => pixels.dispose())
  if (!face) return null
  const box = face.relativeBox
  return {
    xCenter: box.x + box.width / 2,
    yCenter: box.y + box.height / 2,
    width: box.width,
    height: box.height,
  }
}

addEventListener('message', ({ data }: MessageEvent<ModelRequest>) => {
  void detect(data)
    .catch(String)
    .then((reply: ModelReply) => {
      data.picture.close()
      postMessage(reply)
    })
})
