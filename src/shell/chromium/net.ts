import type { Net } from 'electron'

/** Requests of the main process, which follow the same resolver and certificate rules as the pages'. */
export const net = {
  async fetch(...request: Parameters<typeof import('./fetch').fetchAsPages>) {
    const { fetchAsPages } = await import('./fetch') // only a few clients get here, and none at its start
    return fetchAsPages(...request)
  },
} as unknown as Pick<Net, 'fetch'>
