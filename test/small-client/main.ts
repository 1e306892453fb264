/**
 * The smallest client there is: it does in its main process whatever a test sends it. The test's functions
 * arrive as source text and get the shell as their first argument.
 */
import * as shell from '@/shell'

const { app } = shell
const name = <T>(value: T): T => value // the build names functions by this helper

process.on('message', async ({ id, code, argument }: { id: number; code: string; argument: unknown }) => {
  try {
    await app.whenReady()
    const run = new Function('__name', `return (${code})`)(name) as (...args: unknown[]) => unknown
    process.send?.({ id, value: await run(shell, argument) })
  } catch (error) {
    process.send?.({ id, problem: String((error as Error).stack) })
  }
})

if (app.requestSingleInstanceLock()) {
  app.on('second-instance', (_event, argv) => process.send?.({ event: 'second-instance', argv }))
  for (const event of ['before-quit', 'window-all-closed', 'will-quit', 'quit']) {
    app.on(event as 'quit', () => void process.send?.({ event }))
  }
  void app.whenReady().then(() => process.send?.({ event: 'ready' }))
} else {
  app.quit()
}
