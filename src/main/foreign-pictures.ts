import { fetchLimited } from './addin/pictures'
import { pictureSize } from './picture-size'

/** A page needs 260 MB to draw such a picture, a photo of a 64-megapixel phone. */
const maxPixels = 65_000_000

/**
 * Gives a page a picture whose address comes from a student or a message. Refuses what could freeze the page: SVGs, which
 * can multiply their parts, and small files that unpack to gigabytes.
 */
export async function fetchForeignPicture(address: string) {
  const { content } = await fetchLimited(address)
  const { format, width, height } = pictureSize(Buffer.from(content.buffer))
  if (width * height > maxPixels) throw new Error(`not safe to draw: ${format}, ${width} x ${height}`)
  // Some storage services send another type, and nothing but a picture may come from the pages' own origin.
  return { type: `image/${format}`, content }
}
