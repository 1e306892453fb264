import { sleep } from '@/renderer/common/common-utils'
import { qiniuUploader, uploadPicture } from '@/renderer/common/qiniu-uploader'
import { usePictureRules } from '@/renderer/features/picture-upload/use-picture-rules'
import { ref } from 'vue'

/** For the `accept` of the host's file input. */
export const pictureTypes = 'image/jpeg,image/png,image/jpg'

const pause = 500

async function uploadImage(file: File): Promise<string> {
  if (!(await qiniuUploader.getToken())) throw new Error('No upload token')
  await sleep(pause)
  return uploadPicture(file)
}

/** Uploads the picture that the teacher chooses. If a second one is chosen meanwhile, that one counts. */
export function imageUploadMixin(startingAddress = '') {
  const { check, retryUpload } = usePictureRules()
  const imageURL = ref(startingAddress)
  const imageLoading = ref(false)
  let newest: File | undefined

  async function handleChooseImageChange(event: Event): Promise<void> {
    const input = event.target as HTMLInputElement
    const file = input.files?.[0]
    input.value = '' // so that the same file can be chosen again
    if (!file || !check(file)) return

    newest = file
    imageLoading.value = true
    const address = await retryUpload(async () => (file === newest ? uploadImage(file) : undefined))
    if (address && file === newest) {
      imageURL.value = address
      await sleep(pause)
    }
    if (file === newest) imageLoading.value = false
  }

  return { imageURL, imageLoading, handleChooseImageChange }
}
