import type { ListenOptions, Server } from 'node:net'

const retryInterval = 5000

/**
 * Where the add-in finds the client belongs to the whole computer. While the client of another signed-in user has that
 * address, this goes on trying.
 */
export function listenWhenFree(server: Server, address: ListenOptions): void {
  let timer: NodeJS.Timeout | undefined
  server.on('error', ({ code, message }: NodeJS.ErrnoException) => {
    if (code !== 'EADDRINUSE' || !timer) console.error('add-in server:', message)
    if (code === 'EADDRINUSE') timer = setTimeout(() => server.listen(address), retryInterval)
  })
  server.on('close', () => clearTimeout(timer))
  server.listen(address)
}
