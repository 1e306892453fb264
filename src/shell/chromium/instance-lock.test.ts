/*
 * Runs two locks on one folder within a single process and checks which command lines reach the
 * first. A client without the secret writes to the first lock's socket before the later instance
 * does, so the recorded calls show whether it was ignored.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { InstanceLock } from './instance-lock'

it.runIf(process.platform === 'linux')(
  'takes the command line of a later instance, but not that of another user, who can only see the socket',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'lock-'))
    const [first, later] = [new InstanceLock(), new InstanceLock()]
    onTestFinished(() => {
      first.release()
      rmSync(folder, { recursive: true })
    })
    const onSecond = vi.fn()
    const start = (...argv: string[]) => ({ argv, workingDirectory: '/', additionalData: {} })
    // Linux lists abstract sockets here with `@` for the leading zero byte. The 32 digits fit the
    // random address; the lock's own name has 64.
    const visible = () => new Set(readFileSync('/proc/net/unix', 'utf8').match(/@[0-9a-f]{32}$/gm))
    const before = visible()
    expect(first.take(folder, start(), onSecond)).toBe(true)

    for (const name of [...visible()].filter(one => !before.has(one))) {
      const socket = connect(`\0${name.slice(1)}`, () => socket.end(JSON.stringify(start('stranger'))))
      // Without an error listener, a connection reset by the other side would throw.
      await new Promise(done => socket.on('error', () => {}).on('close', done))
    }
    expect(later.take(folder, start('later'), onSecond)).toBe(false)
    // Resolves after the first instance has answered, by which time `onSecond` has run.
    await later.told
    expect(onSecond.mock.calls).toEqual([[start('later')]])
  },
)
