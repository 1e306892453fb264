import { createHash, randomBytes } from 'node:crypto'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

/** How and where a later instance was started. */
export interface SecondInstance {
  argv: string[]
  workingDirectory: string
  additionalData: unknown
}

/**
 * One running client for each user-data folder. The lock is a socket name, which the kernel releases with
 * the process, so a killed client leaves no stale lock. A later instance sends its
 * command line over a second socket, with a secret that only the folder's owner can read: the kernel shows the names of
 * these sockets to every user.
 */
export class InstanceLock {
  private sockets: Server[] = []
  /** The later instance must not exit before it has sent its command line. */
  told: Promise<void> = Promise.resolve()

  get held(): boolean {
    return this.sockets.length > 0
  }

  take(folder: string, mine: SecondInstance, onSecond: (second: SecondInstance) => void): boolean {
    if (this.held) return true
    mkdirSync(folder, { recursive: true })
    const addressFile = join(folder, 'instance')
    const name = createHash('sha256').update(`${process.getuid?.()} ${folder}`).digest('hex')
    const lock = createServer().on('error', () => {})
    lock.listen(`\0${name}`)
    if (!lock.listening) {
      this.told = tell(addressFile, mine)
      return false
    }

    const [address, secret] = [randomBytes(16).toString('hex'), randomBytes(16).toString('hex')]
    const letterbox = createServer({ allowHalfOpen: true }, socket => {
      const pieces: Buffer[] = []
      socket.on('error', () => {})
      socket.on('data', piece => pieces.push(piece))
      socket.on('end', () => {
        const text = Buffer.concat(pieces).toString()
        if (!text.startsWith(secret)) return void socket.destroy()
        socket.end('heard')
        onSecond(JSON.parse(text.slice(secret.length)) as SecondInstance)
      })
    })
    letterbox.listen(`\0${address}`)
    writeFileSync(addressFile, `${address} ${secret}`, { mode: 0o600 })
    this.sockets = [lock.unref(), letterbox.unref()]
    return true
  }

  release(): void {
    for (const socket of this.sockets.splice(0)) socket.close()
  }
}

/** The first instance may hold the lock and not be listening yet, so this retries. */
async function tell(addressFile: string, mine: SecondInstance): Promise<void> {
  for (let attempt = 0; attempt < 20; attempt++) {
    const heard = await new Promise<boolean>(done => {
      const [address, secret] = readFileSync(addressFile, 'utf8').split(' ')
      const socket = connect(`\0${address}`, () => socket.end(secret + JSON.stringify(mine)))
      socket.on('data', () => done(true))
      socket.on('close', () => done(false))
      socket.on('error', () => done(false))
    }).catch(() => false)
    if (heard) return
    await sleep(100)
  }
}
