import { readFile, rm } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import { sessionBus } from 'dbus-native'
import { PNG } from 'pngjs'
import type { Pixels } from './native-image'

/** Chromium's own test. There it captures the screen through the desktop's portal, as X shows nothing of it. */
export const isWayland = (): boolean =>
  process.env['XDG_SESSION_TYPE'] === 'wayland' && Boolean(process.env['WAYLAND_DISPLAY'])

/** In milliseconds. GNOME gives up after 25 s when it is busy, and never says so. */
const maxScreenshotTime = 30_000

/** All displays, without the pointer. The desktop asks the user the first time, and remembers the answer. */
export async function takeScreenshot(): Promise<Pixels> {
  const file = fileURLToPath(await askForScreenshot())
  const { data, width, height } = PNG.sync.read(await readFile(file))
  await rm(file)
  for (let at = 0; at < data.length; at += 4) {
    const red = data[at]!
    data[at] = data[at + 2]!
    data[at + 2] = red
  }
  return { data, width, height }
}

/** Returns the picture's address. */
async function askForScreenshot(): Promise<string> {
  const bus = sessionBus()
  const { connection } = bus
  let limit: NodeJS.Timeout | undefined
  const answered = new Promise<string>((done, failed) => {
    limit = setTimeout(() => failed(new Error('The desktop sends no screenshot')), maxScreenshotTime)
    connection.on('error', failed)
    connection.on('message', ({ member, body }: { member?: string; body?: unknown[] }) => {
      if (member !== 'Response') return
      // Zero, and a list of named variants with only the address.
      const [refusal, results] = body as [number, [name: string, [type: unknown, [string]]][]]
      if (refusal || !results[0]) failed(new Error('The desktop allows no screenshots'))
      else done(results[0][1][1][0])
    })
    bus
      .invoke({
        destination: 'org.freedesktop.portal.Desktop',
        path: '/org/freedesktop/portal/desktop',
        interface: 'org.freedesktop.portal.Screenshot',
        member: 'Screenshot',
        signature: 'sa{sv}',
        body: ['', [['interactive', ['b', false]]]],
      })
      .catch(failed)
  })
  return answered.finally(() => {
    clearTimeout(limit)
    connection.end()
  })
}
