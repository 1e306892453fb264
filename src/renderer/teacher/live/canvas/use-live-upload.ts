import { isPngOrJpeg, sleep } from '@/renderer/common/common-utils'
import { eventBus } from '@/renderer/common/event-bus'
import { qiniuUploader, uploadPicture } from '@/renderer/common/qiniu-uploader'
import { useI18n, type PlainKey } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'

interface SizeLimit {
  /** A file must be smaller than this. */
  mebibytes: number
  message: PlainKey
}

export const newPictureLimit: SizeLimit = { mebibytes: 5, message: 'live.ImageTooLarge' }
export const replacementLimit: SizeLimit = { mebibytes: 10, message: 'student.picsizelimit' }

const maxRetries = 3
const retryStep = 2000

/** Checks and uploads the pictures of the live canvas. An upload outlives its component. */
export function useLiveUpload(limit: SizeLimit) {
  const { t } = useI18n()
  const toast = useToast()
  let retryTimes = 0

  /** Tells the user why a file is refused. */
  function check(file: File): boolean {
    const isTooLarge = file.size >= limit.mebibytes * 1024 ** 2
    if (!isTooLarge && isPngOrJpeg(file)) return true
    toast({ type: 'warning', message: t(isTooLarge ? limit.message : 'student.reuploadpiconly') })
    return false
  }

  /** Returns the picture's address, or undefined after a failure. */
  async function upload(file: File): Promise<string | undefined> {
    while (await qiniuUploader.getToken()) {
      try {
        return await uploadPicture(file)
      } catch (error) {
        console.error('[uploadImage] exception:%s', (error as Error).message)
      }
      if (retryTimes >= maxRetries) {
        retryTimes = 0
        toast({ type: 'error', message: t('student.networkerror'), duration: 3000 })
        break
      }
      await sleep(retryStep * ++retryTimes)
    }
    return undefined
  }

  /** Uploads a picture that is on the canvas under its local key, and gives it its address. */
  async function uploadLocalPicture(file: File, key: string): Promise<void> {
    const newUrl = await upload(file)
    if (newUrl) eventBus.emit('LIVE_SETTING', { command: 'UpdateImageUrl', val: { oUrl: key, newUrl } })
  }

  return { check, upload, uploadLocalPicture }
}
