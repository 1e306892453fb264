import { sameId, type Id } from '@/shared/records/id'

const saveDelay = 3000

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

  function save(): void {
    cancel()
    const content = currentContent()
    try {
      if (content) localStorage.setItem(key, JSON.stringify({ ...content, userId }))
    } catch {
      // The storage is full; the draft still lives as long as the lesson page.
    }
  }

  return {
    /** Saves three seconds after the last call, or before that if the window closes. */
    saveSoon: (): void => {
      cancel()
      timer = setTimeout(save, saveDelay)
      pendingSaves.set(key, save)
      window.addEventListener('pagehide', save)
    },

    /** A damaged copy counts as none. The caller checks the fields' types. */
    read(): Partial<Content> {
      pendingSaves.get(key)?.()
      try {
        const saved = JSON.parse(localStorage.getItem(key) ?? '{}') as Partial<Content> & { userId?: Id }
        return saved.userId === undefined || sameId(saved.userId, userId) ? saved : {}
      } catch {
        return {}
      }
    },

    remove(): void {
      cancel()
      localStorage.removeItem(key)
    },
  }
}

/** A text field of a saved copy. */
export const savedText = (value: unknown) => (typeof value === 'string' ? value : '')
