/**
 * Pictures from the teacher's disk. A page knows no paths, so a chosen file gets a made-up "file://" key until it
 * is uploaded. Such a key is looked up here and nowhere else: a layout cannot name any other file.
 */
interface LocalPicture {
  file: File
  uploadedAs?: string
}

const chosen = new Map<string, LocalPicture>()

export const isLocalPicture = (address?: string): boolean => /^\s*file:/i.test(address ?? '')

/** Returns the file's key, a new one each time. */
export function registerLocalPicture(file: File): string {
  const key = `file://${crypto.randomUUID()}/${file.name}`
  chosen.set(key, { file })
  return key
}

export async function readLocalPicture(key: string): Promise<Uint8Array> {
  const file = chosen.get(key)?.file
  if (!file) throw new Error('Not a picture that the user chose')
  return new Uint8Array(await file.arrayBuffer())
}

export function markUploaded(key: string, address: string): void {
  const picture = chosen.get(key)
  if (picture) picture.uploadedAs = address
}

/** The upload may finish while a picture is still being decoded. */
export const latestAddress = (address: string): string => chosen.get(address)?.uploadedAs ?? address
