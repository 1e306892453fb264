import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import type { TagRecord } from '@/shared/endpoints/presentations'

export const TagType = { doubt: 0, collect: 1 } as const
export type TagType = TagRecord['type']

/** Flips a tag that `isSet` now. Returns whether the service took it; a failure is logged under `caller`. */
export async function postTag(
  caller: string,
  isSet: boolean | undefined,
  tag: Omit<TagRecord, 'action'>,
): Promise<boolean> {
  const reply = await callService('POST', API.student.post_tag, { ...tag, action: isSet ? 1 : 0 })
  if (!reply.ok) console.error(`${caller}:`, reply.message)
  return reply.ok
}
