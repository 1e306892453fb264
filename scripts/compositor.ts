import { spawn } from 'node:child_process'
import { setTimeout as wait } from 'node:timers/promises'
import { answer, openDisplay } from '@/shell/chromium/desktop'

/**
 * Transparent windows need a compositor on X11. Starts xcompmgr unless the display has one, and returns a
 * function that stops it. It ends with this process at the latest.
 */
export async function ensureCompositor(display: string): Promise<() => void> {
  const { client } = await openDisplay(display)
  try {
    const selection = await answer<number>(reply => client.InternAtom(false, '_NET_WM_CM_S0', reply))
    const isRunning = async () => (await answer(reply => client.GetSelectionOwner(selection, reply))) !== 0
    if (await isRunning()) return () => {}

    const compositor = spawn('sh', ['-c', 'xcompmgr & read _; kill $!'], {
      env: { ...process.env, DISPLAY: display },
      stdio: ['pipe', 'ignore', 'ignore'],
      // Ctrl+C in a terminal would end only the shell, which then stops nothing any more.
      detached: true,
    })
    const deadline = Date.now() + 5000
    while (!(await isRunning()) && Date.now() < deadline) await wait(10)
    return () => compositor.stdin.end()
  } finally {
    client.terminate()
  }
}
