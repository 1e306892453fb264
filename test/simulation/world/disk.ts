import * as fs from 'node:fs'
import * as promises from 'node:fs/promises'
import { Readable, Writable } from 'node:stream'

type Anything = (...args: never[]) => unknown

/** Many file systems wait for the disk if a new file takes the place of another. */
function renameSync(from: string, to: string): void {
  fs.rmSync(to, { force: true })
  fs.renameSync(from, to)
}

const synchronous = { ...fs, renameSync } as unknown as Record<string, Anything | undefined>

/** What needs threads on a real computer happens at once here, so that it always comes in the same order. */
const promised = Object.fromEntries(
  Object.keys(promises).map(name => {
    const act = synchronous[`${name}Sync`]
    return [name, act ? async (...args: never[]) => act(...args) : promises[name as keyof typeof promises]]
  }),
)

function createReadStream(path: string, { start = 0, end = Infinity } = {}): Readable {
  return Readable.from(
    (function* () {
      yield fs.readFileSync(path).subarray(start, end + 1)
    })(),
  )
}

export interface Disk {
  /** Nothing more can be written. Files can still be created, renamed and removed. */
  isFull: boolean
}

/** Node's modules for files. The files are real ones, in a folder of the story, but with the story's times. */
export function diskModules(now: () => number, disk: Disk = { isFull: false }) {
  const needSpace = () => {
    if (disk.isFull) throw Object.assign(new Error('ENOSPC: no space left on device'), { code: 'ENOSPC' })
  }
  const stamp = (file: fs.PathOrFileDescriptor) => {
    const time = now() / 1000
    if (typeof file === 'number') fs.futimesSync(file, time, time)
    else fs.utimesSync(file, time, time)
  }
  const writeFileSync: typeof fs.writeFileSync = (file, ...rest) => {
    needSpace()
    fs.writeFileSync(file, ...rest)
    stamp(file)
  }

  function createWriteStream(path: string, { flags = 'w' } = {}): Writable {
    let file: number | undefined
    return new Writable({
      write(piece: Buffer, _encoding, done) {
        try {
          needSpace()
          file ??= fs.openSync(path, flags)
          fs.writeSync(file, piece)
          done()
        } catch (error) {
          done(error as Error)
        }
      },
      final(done) {
        fs.closeSync(file ?? fs.openSync(path, flags))
        done()
      },
    })
  }

  async function open(path: string, flags?: string, mode?: number) {
    const file = fs.openSync(path, flags ?? 'r', mode)
    return {
      fd: file,
      writeFile: async (content: string | Buffer) => writeFileSync(file, content),
      async write(content: Buffer, ...place: number[]) {
        needSpace()
        return { bytesWritten: fs.writeSync(file, content, ...place) }
      },
      read: async (into: Buffer, ...place: [number, number, number]) => ({
        bytesRead: fs.readSync(file, into, ...place),
      }),
      stat: async () => fs.fstatSync(file),
      truncate: async (length?: number) => fs.ftruncateSync(file, length),
      sync: async () => {},
      close: async () => fs.closeSync(file),
    }
  }

  const writeFile = async (...args: Parameters<typeof writeFileSync>) => writeFileSync(...args)
  const statfs = async () => ({ bavail: disk.isFull ? 0 : 1e8, bsize: 4096 })
  const filePromises = { ...promised, writeFile, open, statfs }
  return {
    'node:fs': {
      ...fs,
      writeFileSync,
      renameSync,
      fsyncSync() {},
      createReadStream,
      createWriteStream,
      promises: filePromises,
    },
    'node:fs/promises': filePromises,
  }
}
