import { isPngOrJpeg } from '@/renderer/common/common-utils'
import { qiniuUploader, uploadPicture } from '@/renderer/common/qiniu-uploader'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'

export const SendStatus = { empty: 0, ready: 2, sending: 3, sent: 4, closed: 5 } as const
export type SendStatus = (typeof SendStatus)[keyof typeof SendStatus]

/** An unsent answer or post that can hold one picture. It must be reactive. */
export interface PictureHost {
  text: string
  /** A picture is uploading or uploaded. */
  hasImage: boolean
  /** Both empty until the upload completes. */
  imageURL: string
  imageThumbURL: string
  sendStatus: SendStatus
  /** Schedules saving the draft. */
  cacheResult(): void
}

const maxBytes = 10 * 1024 ** 2
const maxRetries = 3
const retryStep = 2000

export const isUploading = (host: PictureHost) => host.hasImage && !host.imageURL

export function resetPic(host: PictureHost): void {
  Object.assign(host, { hasImage: false, imageURL: '', imageThumbURL: '' })
}

/** An upload that ends late must not reopen a host that is sending or closed. */
function setSendStatus(host: PictureHost, status: SendStatus): void {
  if (host.sendStatus !== SendStatus.sending && host.sendStatus !== SendStatus.closed)
    host.sendStatus = status
}

/** Attaches a picture to a host. An upload stays with the host it began for, and outlives the component. */
export function usePictureUpload(currentHost: () => PictureHost) {
  const { t } = useI18n()
  const toast = useToast()
  const confirm = useOwnConfirm()
  let retryTimes = 0

  function handleChooseImageChange(event: Event): void {
    const input = event.target as HTMLInputElement
    const file = input.files?.[0]
    input.value = '' // so that the same file can be chosen again
    const host = currentHost()
    if (!file || host.sendStatus === SendStatus.closed) return
    if (file.size >= maxBytes) return toast({ type: 'warning', message: t('student.picsizelimit') })
    if (!isPngOrJpeg(file)) {
      resetPic(host)
      return toast({ type: 'warning', message: t('student.reuploadpiconly') })
    }
    host.hasImage = true
    void uploadImage(host, file)
  }

  async function uploadImage(host: PictureHost, file: File): Promise<void> {
    try {
      if (!(await qiniuUploader.getToken())) throw new Error('No upload token')
      const url = await uploadPicture(file)
      Object.assign(host, { hasImage: true, imageURL: url, imageThumbURL: `${url}?imageView2/2/w/568` })
    } catch (error) {
      console.error('[uploadImage] exception:%s', (error as Error).message)
      return retryUpload(host, file)
    }
    setSendStatus(host, SendStatus.ready)
    host.cacheResult()
  }

  function retryUpload(host: PictureHost, file: File): void {
    if (retryTimes < maxRetries) {
      retryTimes++
      setTimeout(() => void uploadImage(host, file), retryStep * retryTimes)
      return
    }
    retryTimes = 0
    toast({ type: 'error', message: t('student.networkerror'), duration: 3000 })
    resetPic(host)
    if (host.text) setSendStatus(host, SendStatus.ready)
  }

  function handleDeleteImg(): void {
    const host = currentHost()
    confirm({
      data: {
        title: t('student.tip'),
        message: t('student.delpic'),
        showCancel: true,
        confirmText: t('common.del'),
        cancelText: t('common.cancel'),
        confirmClass: 'del',
        reverse: true,
      },
      confirm() {
        resetPic(host)
        if (!host.text) setSendStatus(host, SendStatus.empty)
        host.cacheResult()
      },
    })
  }

  return { handleChooseImageChange, handleDeleteImg }
}
