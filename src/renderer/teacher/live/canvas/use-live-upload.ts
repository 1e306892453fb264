import { eventBus } from '@/renderer/common/event-bus'
import { qiniuUploader, uploadPicture } from '@/renderer/common/qiniu-uploader'
import { usePictureRules, type SizeLimit } from '@/renderer/features/picture-upload/use-picture-rules'

export const newPictureLimit: SizeLimit = { mebibytes: 5, message: 'live.ImageTooLarge' }

const running = new Set<Promise<void>>()

/** Until then a saved layout lacks the pictures that are still on their way. */
export const uploadsSettled = (): Promise<unknown> => Promise.allSettled(running)

/** Checks and uploads the pictures of the live canvas. An upload outlives its component. */
export function useLiveUpload(limit?: SizeLimit) {
  const { check, retryUpload } = usePictureRules(limit)

  /** Returns the picture's address, or undefined after a failure. */
  const upload = (file: File) =>
    retryUpload(async () => ((await qiniuUploader.getToken()) ? uploadPicture(file) : undefined))

  /** Uploads a picture that is on the canvas under its local key, and gives it its address. */
  function uploadLocalPicture(file: File, key: string): void {
    const uploading = upload(file).then(newUrl => {
      if (newUrl) eventBus.emit('LIVE_SETTING', { command: 'UpdateImageUrl', val: { oUrl: key, newUrl } })
    })
    running.add(uploading)
    void uploading.finally(() => running.delete(uploading))
  }

  return { check, upload, uploadLocalPicture }
}
