import { fetchBytes } from '@/renderer/common/common-utils'
import type { Dimensions } from '@/shared/live-engine'
import { liveDB, logDatabaseError } from './live-database'
import { isLocalPicture, readLocalPicture } from './local-pictures'

/** Holds promises, so that simultaneous uses share one download. */
const cache = new Map<string, Promise<Uint8Array>>()

const rowsOf = (address: string) => liveDB.watermark.where('key').equals(address)

function storePicture(key: string, imageBlob: Uint8Array): void {
  liveDB.watermark.add({ key, imageBlob, updateTime: Date.now() }).catch(logDatabaseError)
}

async function readPicture(address: string): Promise<Uint8Array> {
  if (isLocalPicture(address)) return readLocalPicture(address)
  const row = await rowsOf(address).first().catch(logDatabaseError)
  if (row) {
    console.log('内存中没有读取本地数据库')
    return row.imageBlob
  }
  const bytes = await fetchBytes(address)
  storePicture(address, bytes)
  return bytes
}

/** A picture's bytes from memory, the database or the network. After a failure the next call tries again. */
export function getImageBlob(address: string): Promise<Uint8Array> {
  let bytes = cache.get(address)
  if (!bytes) {
    bytes = readPicture(address)
    cache.set(address, bytes)
    bytes.catch(() => cache.delete(address))
  }
  return bytes
}

/** A picture's bytes and natural size. */
export async function loadPicture(address: string): Promise<Dimensions & { bytes: Uint8Array }> {
  const bytes = await getImageBlob(address)
  try {
    const bitmap = await createImageBitmap(new Blob([bytes as BlobPart]))
    const { width, height } = bitmap
    bitmap.close()
    return { bytes, width, height }
  } catch (error) {
    // For instance the sign-in page of a campus network, which must not stay cached in the picture's place.
    cache.delete(address)
    deleteStoredPicture(address)
    throw error
  }
}

/** Keeps an uploaded picture under its new address. Local keys die with the window, so they have no row. */
export function renamePicture(oldAddress: string, newAddress: string): void {
  const bytes = cache.get(oldAddress)
  if (!bytes) return
  cache.set(newAddress, bytes)
  bytes.then(
    imageBlob => storePicture(newAddress, imageBlob),
    () => cache.delete(newAddress),
  )
}

export function deleteStoredPicture(address: string): void {
  rowsOf(address).delete().catch(logDatabaseError)
}
