import { API } from '@/renderer/common/api'
import { callService, unwrap } from '@/renderer/common/call-service'
import { dataURLtoFile } from '@/renderer/common/common-utils'
import { qiniuUploader, uploadPicture } from '@/renderer/common/qiniu-uploader'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { useIntervalFn } from '@vueuse/core'

/** Captures the canvas as a PNG at the time of the call, and resolves to its public address. */
export const uploadCanvas = async (canvas: HTMLCanvasElement): Promise<string> =>
  uploadPicture(dataURLtoFile(canvas.toDataURL('image/png'), String(Date.now())))

/** Has an upload token ready while the page is open. Unlike `qiniuUploader.init`, it leaves no timer behind. */
export function useUploadToken(): void {
  const renew = () => void qiniuUploader.getToken()
  if (!qiniuUploader.uptoken) renew()
  useIntervalFn(renew, qiniuUploader.tokenExpiredTime * 1000)
}

/** Returns a function that sends a picture of a canvas to the class. */
export function useSendToStudents() {
  const { t } = useI18n()
  const toast = useToast()

  return async function sendToStudents(canvas: HTMLCanvasElement): Promise<void> {
    try {
      unwrap(await callService('POST', API.teacher.share_screenshot, { url: await uploadCanvas(canvas) }))
      toast({ message: t('teacher.sendsuccess'), type: 'success', duration: 2000 })
    } catch (error) {
      console.error('sendToStudents:', error)
    }
  }
}
