import type { Page } from 'playwright-core'

/**
 * Takes a page off the network. The returned function brings it back. The client's other windows keep theirs: one that is only
 * just being loaded could not read its own files.
 */
export async function goOffline(page: Page): Promise<() => Promise<void>> {
  const network = await page.context().newCDPSession(page)
  async function setOffline(offline: boolean): Promise<void> {
    const conditions = { offline, latency: 0, downloadThroughput: -1, uploadThroughput: -1 }
    await network.send('Network.emulateNetworkConditions', conditions)
  }
  await setOffline(true)
  return () => setOffline(false)
}
