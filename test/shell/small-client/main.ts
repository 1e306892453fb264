/**
 * A minimal client that runs in its main process whatever a test sends it. The test's functions
 * arrive as source text and get the shell as their first argument.
 */
import * as shell from '@/shell'

const { app } = shell
const name = <T>(value: T): T => value // the build names functions by this helper

/** The parent process may have exited. */
const tell = (message: object) => void (process.connected && process.send?.(message))

process.on('message', async ({ id, code, argument }: { id: number; code: string; argument: unknown }) => {
  try {
    await app.whenReady()
    const run = new Function('__name', `return (${code})`)(name) as (...args: unknown[]) => unknown
    tell({ id, value: await run(shell, argument) })
  } catch (error) {
    tell({ id, problem: String((error as Error).stack) })
  }
})

if (app.requestSingleInstanceLock()) {
  app.on('second-instance', (_event, argv) => tell({ event: 'second-instance', argv }))
  for (const event of ['before-quit', 'window-all-closed', 'will-quit', 'quit']) {
    app.on(event as 'quit', () => tell({ event }))
  }
  void app.whenReady().then(() => tell({ event: 'ready' }))
} else {
  app.quit()
}
