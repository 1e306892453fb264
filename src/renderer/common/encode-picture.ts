import type { EncodeReply, EncodeRequest } from './encode-picture.worker'

let worker: Worker | undefined

/**
 * Compresses a picture in a worker. The page's own `toBlob` waits for idle time, up to a second for each picture,
 * and `toDataURL` blocks the page. A bitmap is handed over and cannot be used afterwards.
 */
export function encodePicture(picture: ImageBitmap | Blob, type: string, quality: number): Promise<Blob> {
  return new Promise((resolve, reject) => {
    const encoder = (worker ??= new Worker(new URL('./encode-picture.worker.ts', import.meta.url), {
      type: 'module',
    }))
    const { port1, port2 } = new MessageChannel()

    function settle(reply: EncodeReply): void {
      encoder.removeEventListener('error', onError)
      port1.close()
      if (reply instanceof Blob) resolve(reply)
      else reject(new Error(reply))
    }
    function onError(): void {
      worker = undefined
      settle('The picture encoder did not start.')
    }

    encoder.addEventListener('error', onError)
    port1.onmessage = ({ data }: MessageEvent<EncodeReply>) => settle(data)
    const request: EncodeRequest = { picture, type, quality }
    encoder.postMessage(request, picture instanceof Blob ? [port2] : [port2, picture])
  })
}
