import type { Net } from 'electron'

/** Requests of the main process, which follow the same resolver and certificate rules as the pages'. */
export const net = {
  async fetch(...request: Parameters<typeof import('./fetch').fetchAsPages>) {
    const { fetchAsPages } = await import('./fetch') // rarely needed, and never at start-up
    return fetchAsPages(...request)
  },
} as unknown as Pick<Net, 'fetch'>
