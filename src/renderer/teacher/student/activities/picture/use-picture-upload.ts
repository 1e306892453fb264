import { usePictureRules } from '@/renderer/features/picture-upload/use-picture-rules'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { SendStatus } from '../answering/submit-state'
import { thumbnailOf, uploadImage } from './upload-image'

/** An unsent answer or post that can hold one picture. It must be reactive. */
export interface PictureHost {
  text: string
  /** A picture is uploading or uploaded, or its upload has failed. */
  hasImage: boolean
  /** The picture could not be uploaded. Nothing is sent without it, unless the student removes it. */
  failedPicture?: File
  /** Both empty until the upload completes. */
  imageURL: string
  imageThumbURL: string
  sendStatus: SendStatus
  /** The student has changed it, or its picture is uploaded. Schedules saving the draft. */
  cacheResult(): void
}

/** There is a picture that is not uploaded yet. */
export const isUploading = (host: PictureHost) => host.hasImage && !host.imageURL

/** The file whose upload each host waits for. A picture that was removed meanwhile must not come back. */
const awaited = new WeakMap<PictureHost, File>()

/** The picture as long as it is not uploaded. */
export const pictureFile = (host: PictureHost) => (isUploading(host) ? awaited.get(host) : undefined)

export function resetPic(host: PictureHost): void {
  awaited.delete(host)
  Object.assign(host, { hasImage: false, failedPicture: undefined, imageURL: '', imageThumbURL: '' })
}

const canDraw = (file: File) =>
  createImageBitmap(file).then(
    picture => (picture.close(), true),
    () => false,
  )

/** Attaches a picture to a host. An upload stays with the host it began for, and outlives the component. */
export function usePictureUpload(currentHost: () => PictureHost) {
  const { t } = useI18n()
  const confirm = useOwnConfirm()
  const { check, retryUpload } = usePictureRules()

  async function handleChooseImageChange(event: Event): Promise<void> {
    const input = event.target as HTMLInputElement
    const file = input.files?.[0]
    input.value = '' // so that the same file can be chosen again
    const host = currentHost()
    // The size first: a large file would be read whole.
    if (!file || !check(file, true) || host.sendStatus === SendStatus.closed) return
    // From now on the text waits for the picture: a large photo takes seconds to check.
    awaitPicture(host, file)
    const isPicture = await canDraw(file)
    if (awaited.get(host) !== file) return
    if (check(file, isPicture)) void attach(host, file)
    else resetPic(host)
  }

  function awaitPicture(host: PictureHost, file: File): void {
    Object.assign(host, { hasImage: true, failedPicture: undefined })
    awaited.set(host, file)
  }

  async function attach(host: PictureHost, file: File): Promise<void> {
    awaitPicture(host, file)
    const upload = async () => (awaited.get(host) === file ? uploadImage(file) : '')
    const url = await retryUpload(upload, () =>
      host.sendStatus === SendStatus.sending ? 'student.neterrorpush' : 'student.networkerror',
    )
    if (awaited.get(host) !== file) return
    if (url) {
      Object.assign(host, { hasImage: true, imageURL: url, imageThumbURL: thumbnailOf(url) })
      host.cacheResult()
    } else host.failedPicture = file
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
        // It may have been uploaded while the question was open, and is on its way.
        if (host.sendStatus === SendStatus.sending && !isUploading(host)) return
        resetPic(host)
        host.cacheResult()
      },
    })
  }

  function uploadAgain(): void {
    const host = currentHost()
    if (host.failedPicture) void attach(host, host.failedPicture)
  }

  return { handleChooseImageChange, handleDeleteImg, attach, uploadAgain }
}
