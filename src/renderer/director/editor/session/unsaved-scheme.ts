import type { DirectorProgram, DirectorSlide } from '@/shared/records/director'
import type { Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { cloneFnJSON, until } from '@vueuse/core'
import { Dexie } from 'dexie'

/** Slides that the service has not got yet. */
export interface UnsavedScheme {
  liveCasterId: number
  /** Others who use this computer must not get them. */
  userId: Id
  slides: DirectorSlide[]
  /** The content that the service had then. */
  base?: string
  savedAt: number
}

/** Without the ids, which the service may have issued after the slides were sent. */
export const contentOf = (slides: DirectorSlide[]) =>
  JSON.stringify(slides.map(slide => ({ ...slide, id: 0 })))

const database = new Dexie('UnsavedSchemes')
database.version(1).stores({ schemes: '[liveCasterId+userId]' })
const schemes = database.table<UnsavedScheme, [number, Id]>('schemes')

const logError = (error: unknown) => console.error('UnsavedSchemes:', error)

/** The local copy of a scheme's unsaved slides. It outlives the window and the client. Nothing here rejects. */
export function unsavedScheme({ liveCasterId }: Pick<DirectorProgram, 'liveCasterId'>) {
  const { state } = useStore()
  // The user may not have been read yet, and is no longer in the store once the sign-in has expired.
  const owner = until(() => state.user?.id).toBeTruthy()

  return {
    async keep(slides: DirectorSlide[], base: string): Promise<void> {
      const copy = { liveCasterId, slides: cloneFnJSON(slides), base, savedAt: Date.now() }
      await schemes.put({ ...copy, userId: await owner }).catch(logError)
    },
    find: async (): Promise<UnsavedScheme | undefined> =>
      (await schemes.get([liveCasterId, await owner]).catch(logError)) ?? undefined,
    async remove(): Promise<void> {
      await schemes.delete([liveCasterId, await owner]).catch(logError)
    },
  }
}

export type UnsavedCopy = ReturnType<typeof unsavedScheme>
