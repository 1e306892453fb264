export interface EncodeRequest {
  picture: ImageBitmap | Blob
  type: string
  quality: number
}

/** The result, or an error message. */
export type EncodeReply = Blob | string

async function encode({ picture, type, quality }: EncodeRequest): Promise<Blob> {
  const bitmap = picture instanceof Blob ? await createImageBitmap(picture) : picture
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height)
  // Keeps the pixels off the GPU, from which they would only have to be read back.
  canvas.getContext('2d', { willReadFrequently: true })?.drawImage(bitmap, 0, 0)
  bitmap.close()
  try {
    return await canvas.convertToBlob({ type, quality })
  } finally {
    canvas.width = 0 // frees its pixels now rather than at the next garbage collection
  }
}

self.onmessage = async ({ data, ports: [port] }: MessageEvent<EncodeRequest>) =>
  port?.postMessage(await encode(data).catch(String))
