import { sleep } from '@/renderer/common/common-utils'

const delays = [1000, 2000, 4000, 8000]

/** Nobody can repair the entry by hand, so a lost request is sent again. `enter` resolves to whether it got in. */
export async function enterWithRetries(enter: () => Promise<boolean>): Promise<void> {
  for (const delay of delays) {
    if (await enter().catch(() => false)) return
    await sleep(delay)
  }
  await enter()
}
