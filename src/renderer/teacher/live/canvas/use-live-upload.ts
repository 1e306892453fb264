import { eventBus } from '@/renderer/common/event-bus'
import { qiniuUploader, uploadPicture } from '@/renderer/common/qiniu-uploader'
import { usePictureRules, type SizeLimit } from '@/renderer/features/picture-upload/use-picture-rules'

export const newPictureLimit: SizeLimit = { mebibytes: 5, message: 'live.ImageTooLarge' }

/** Checks and uploads the pictures of the live canvas. An upload outlives its component. */
export function useLiveUpload(limit?: SizeLimit) {
  const { check, retryUpload } = usePictureRules(limit)

  /** Returns the picture's address, or undefined after a failure. */
  const upload = (file: File) =>
    retryUpload(async () => ((await qiniuUploader.getToken()) ? uploadPicture(file) : undefined))

  /** Uploads a picture that is on the canvas under its local key, and gives it its address. */
  async function uploadLocalPicture(file: File, key: string): Promise<void> {
    const newUrl = await upload(file)
    if (newUrl) eventBus.emit('LIVE_SETTING', { command: 'UpdateImageUrl', val: { oUrl: key, newUrl } })
  }

  return { check, upload, uploadLocalPicture }
}
