import { dataURLtoFile } from '@/renderer/common/common-utils'
import { qiniuUploader, uploadPicture } from '@/renderer/common/qiniu-uploader'
import { useIntervalFn } from '@vueuse/core'

/** Captures the canvas as a PNG at the time of the call, and resolves to its public address. */
export const uploadCanvas = async (canvas: HTMLCanvasElement): Promise<string> =>
  uploadCapture(canvas.toDataURL('image/png'))

/** The same for a capture as a data URL. */
export const uploadCapture = async (capture: string): Promise<string> =>
  uploadPicture(dataURLtoFile(capture, String(Date.now())))

/** Has an upload token ready while the page is open. Unlike `qiniuUploader.init`, it leaves no timer behind. */
export function useUploadToken(): void {
  const renew = () => void qiniuUploader.getToken()
  if (!qiniuUploader.uptoken) renew()
  useIntervalFn(renew, qiniuUploader.tokenExpiredTime * 1000)
}
