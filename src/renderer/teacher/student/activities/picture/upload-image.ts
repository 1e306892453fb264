import { qiniuUploader, uploadPicture } from '@/renderer/common/qiniu-uploader'

const uploads = new WeakMap<File, Promise<string>>()

async function upload(file: File): Promise<string> {
  if (!(await qiniuUploader.getToken())) throw new Error('No upload token')
  return uploadPicture(file)
}

/** Uploads a picture once, though both a draft and the answer that was made of it ask for that. */
export function uploadImage(file: File): Promise<string> {
  const known = uploads.get(file)
  if (known) return known
  const address = upload(file)
  uploads.set(file, address)
  address.catch(() => uploads.delete(file))
  return address
}

export const thumbnailOf = (address: string) => `${address}?imageView2/2/w/568`
