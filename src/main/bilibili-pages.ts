import type { BilibiliPage } from '@/shared/channels/authoring'
import { deployment } from '@/shared/deployment'
import { downloadText } from './download'

/** The teacher waits for it. */
const timeout = 5000

interface Reply {
  /** 0 for success. */
  code?: number
  data?: Partial<BilibiliPage>[]
}

/** Asked here because the site lets no other pages read its answers. */
export async function fetchBilibiliPages(bvid: string): Promise<BilibiliPage[]> {
  const address = `${deployment.bilibiliApi}/x/player/pagelist?${new URLSearchParams({ bvid })}`
  const { code, data } = JSON.parse(await downloadText(address, AbortSignal.timeout(timeout))) as Reply
  if (code !== 0 || !Array.isArray(data)) return []
  return data.flatMap(({ page, cid }) => (page && cid ? { page, cid } : []))
}
