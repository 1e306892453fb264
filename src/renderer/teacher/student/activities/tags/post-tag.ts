import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import type { TagRecord } from '@/shared/endpoints/presentations'

export const TagType = { doubt: 0, collect: 1 } as const
export type TagType = TagRecord['type']

export function usePostTag() {
  const showFailure = useFailureToast()

  /** Flips a tag that `isSet` now. Returns whether the service took it; a failure is logged under `caller`. */
  return async (
    caller: string,
    isSet: boolean | undefined,
    tag: Omit<TagRecord, 'action'>,
  ): Promise<boolean> => {
    const reply = await callService('POST', API.student.post_tag, { ...tag, action: isSet ? 1 : 0 })
    if (reply.ok) return true
    console.error(`${caller}:`, reply.message)
    showFailure(reply)
    return false
  }
}
