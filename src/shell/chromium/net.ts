import type { ClientRequestConstructorOptions, Net } from 'electron'
import { ShellClientRequest } from './client-request'

/** Requests of the main process, which follow the same resolver and certificate rules as the pages'. */
const ownNet = {
  async fetch(...request: Parameters<typeof import('./fetch').fetchAsPages>) {
    const { fetchAsPages } = await import('./fetch') // rarely needed, and never at start-up
    return fetchAsPages(...request)
  },
  request: (options: ClientRequestConstructorOptions) =>
    new ShellClientRequest(ownNet.fetch as unknown as typeof fetch, options),
}

export const net = ownNet as unknown as Pick<Net, 'fetch' | 'request'>
