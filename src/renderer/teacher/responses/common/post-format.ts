import type { StudentPost } from '@/shared/records/responses'

export const PostType = { TEXT: 1, PICTURE: 2, OTHER: 3, TEXT_PICTURE: 4, TEXT_VIDEO: 5 } as const

/** A picture wins over a video. OTHER is a video alone, or an empty post. */
export function postType({ content, picture, video }: StudentPost) {
  if (!content) return picture ? PostType.PICTURE : PostType.OTHER
  if (picture) return PostType.TEXT_PICTURE
  return video?.url ? PostType.TEXT_VIDEO : PostType.TEXT
}

/** Cuts a longer text to `length` 16-bit units, but not through a surrogate pair. */
export const abstract = (text: string, length: number): string =>
  text.length > length ? `${text.slice(0, length).replace(/[\ud800-\udbff]$/, '')}...` : text

const twoDigits = (part: number) => String(part).padStart(2, '0')

/** As "2024.03.05", "09:05" and "09:05:30". Undefined for a missing or unreadable time. */
export function postTime(createTime: StudentPost['createTime']) {
  const at = new Date(Number(createTime) || createTime || NaN)
  if (Number.isNaN(at.getTime())) return undefined
  const date = [at.getFullYear(), at.getMonth() + 1, at.getDate()].map(twoDigits).join('.')
  const seconds = [at.getHours(), at.getMinutes(), at.getSeconds()].map(twoDigits).join(':')
  return { date, minutes: seconds.slice(0, 5), seconds }
}
