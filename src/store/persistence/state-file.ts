import {
  closeSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { open } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'

type Tree = Record<string, unknown>

/** On Windows another program, such as a virus scanner, may hold the file for a moment. */
function readPatiently(file: string): string {
  for (let attempt = 1; ; attempt++) {
    try {
      return readFileSync(file, 'utf8')
    } catch (error) {
      if (!['EBUSY', 'EPERM'].includes((error as NodeJS.ErrnoException).code ?? '') || attempt > 10)
        throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 100)
    }
  }
}

/** Reads the stored state, if any. An invalid file is renamed and treated as missing. */
export function readStateFile(file: string): Tree | undefined {
  try {
    const state: unknown = JSON.parse(readPatiently(file))?.state
    if (typeof state !== 'object' || state === null || Array.isArray(state)) throw new Error('no state in it')
    return state as Tree
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    // The message of a parse error can quote the file, and with it a token.
    console.error(`[store] ${file} is not valid, the client starts afresh and sets it aside`)
    try {
      renameSync(file, `${file}.invalid`)
    } catch (reason) {
      console.error('[store] setting it aside failed:', (reason as Error).message)
    }
    return undefined
  }
}

let writers = 0

/**
 * Writes the state after changes: immediately when idle, then at most once every `throttle` milliseconds.
 * The file is replaced atomically, so it stays intact if the process is killed.
 */
export function createStateWriter(file: string, throttle: number, getState: () => Tree) {
  const name = `${file}.${process.pid}-${++writers}`
  const draft = `${name}.draft`
  const quitDraft = `${name}-quit.draft`
  let lastImmediate = -Infinity
  let timer: NodeJS.Timeout | undefined
  // Changes are counted, to know whether the file has the last one and which of two drafts is newer.
  let made = 0
  let saved = 0
  let busy = false
  let again = false
  let prepared = false
  let failing = false

  const text = () => JSON.stringify({ state: getState() })

  /** Makes the folder and removes drafts of processes that were killed. */
  function prepare(): void {
    if (prepared) return
    const folder = dirname(file)
    mkdirSync(folder, { recursive: true })
    for (const other of readdirSync(folder)) {
      const isDraft = other.startsWith(`${basename(file)}.`) && other.endsWith('.draft')
      if (isDraft) rmSync(join(folder, other), { force: true })
    }
    prepared = true
  }

  /** Renames synchronously: in the background, an older draft could replace a newer one. */
  function publish(finished: string, change: number): void {
    if (change > saved) {
      renameSync(finished, file)
      saved = change
    } else rmSync(finished, { force: true })
    failing = false
  }

  function report(error: unknown): void {
    if (!failing) console.error(`[store] writing ${file} failed, the next change tries again:`, error)
    failing = true
  }

  async function write(): Promise<void> {
    again = busy
    if (busy) return
    busy = true
    try {
      const change = made
      const content = text()
      prepare()
      const handle = await open(draft, 'w', 0o600)
      try {
        await handle.writeFile(content)
        await handle.sync()
      } finally {
        await handle.close()
      }
      publish(draft, change)
    } catch (error) {
      report(error)
    }
    busy = false
    if (again) void write()
  }

  return {
    /** The state has changed. */
    changed(): void {
      made++
      const now = performance.now()
      if (now - lastImmediate > throttle) {
        lastImmediate = now
        void write()
      } else {
        clearTimeout(timer)
        timer = setTimeout(write, throttle)
      }
    },

    /** Writes pending changes synchronously. Returns whether the file has them all. */
    flush(): boolean {
      clearTimeout(timer)
      if (made === saved) return true
      try {
        prepare()
        const handle = openSync(quitDraft, 'w', 0o600)
        try {
          writeFileSync(handle, text())
          fsyncSync(handle)
        } finally {
          closeSync(handle)
        }
        publish(quitDraft, made)
        return true
      } catch (error) {
        report(error)
        return false
      }
    },
  }
}
