import { formatTime } from '@/renderer/common/format-time'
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

/** The service sends milliseconds as a number or as text, or else a date. */
export const postTime = (createTime: StudentPost['createTime'], pattern: string): string =>
  formatTime(Number(createTime) || createTime, pattern)
