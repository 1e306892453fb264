import { serviceNow } from '@/renderer/common/service-time'
import { storedAnswers } from '@/renderer/common/stored-answers'
import { sameId, type Id } from '@/shared/records/id'

const saveDelay = 3000

/**
 * The newest copies by key, without a `text` if removed. Local storage gets them only after a pause, and is on disk up to a
 * minute later; after a crash it is brought up to date from here.
 */
const newest = await storedAnswers<{ key: string; dt: number; text?: string }>('drafts', 24 * 3_600_000)
for (const { key, dt, text } of newest.read()) if (dt > (stored(key).dt ?? 0)) store(key, text)

function keep(key: string, dt: number, text?: string): void {
  newest.write([...newest.read().filter(copy => copy.key !== key), { key, dt, text }])
}

/** A damaged copy counts as none. */
function stored(key: string): { dt?: number; userId?: Id } {
  try {
    return (JSON.parse(localStorage.getItem(key) ?? '{}') ?? {}) as object
  } catch {
    return {}
  }
}

function store(key: string, text?: string): void {
  try {
    if (text === undefined) localStorage.removeItem(key)
    else localStorage.setItem(key, text)
  } catch {
    // The storage is full; the draft still lives as long as the lesson page.
  }
}

/** The copies that are still to be written, by key. A lesson that is entered again at once needs them. */
const pendingSaves = new Map<string, () => void>()

/**
 * The copy of an unsent text in local storage. The key names no user, so the copy does: another student on the
 * same computer must not get it.
 */
export function savedDraft<Content extends object>(
  key: string,
  userId: Id | undefined,
  currentContent: () => Content | undefined,
) {
  let timer: ReturnType<typeof setTimeout> | undefined

  function cancel(): void {
    clearTimeout(timer)
    pendingSaves.delete(key)
    window.removeEventListener('pagehide', save)
  }

  function keepCurrent(): string | undefined {
    const content = currentContent()
    if (!content) return undefined
    const dt = serviceNow()
    const text = JSON.stringify({ ...content, userId, dt })
    keep(key, dt, text)
    return text
  }

  function save(): void {
    cancel()
    const text = keepCurrent()
    if (text) store(key, text)
  }

  return {
    /** Saves three seconds after the last call, or before that if the window closes. */
    saveSoon: (): void => {
      cancel()
      keepCurrent()
      timer = setTimeout(save, saveDelay)
      pendingSaves.set(key, save)
      window.addEventListener('pagehide', save)
    },

    /** The caller checks the fields' types. */
    read(): Partial<Content> {
      pendingSaves.get(key)?.()
      const saved = stored(key)
      return saved.userId === undefined || sameId(saved.userId, userId) ? (saved as Partial<Content>) : {}
    },

    remove(): void {
      cancel()
      keep(key, serviceNow())
      store(key)
    },
  }
}

/** A text field of a saved copy. */
export const savedText = (value: unknown) => (typeof value === 'string' ? value : '')
