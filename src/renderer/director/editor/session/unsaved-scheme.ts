import type { DirectorProgram, DirectorSlide } from '@/shared/records/director'
import type { Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { cloneFnJSON } from '@vueuse/core'
import { Dexie } from 'dexie'

/** Slides that the service has not got yet. */
export interface UnsavedScheme {
  liveCasterId: number
  /** Others who use this computer must not get them. */
  userId: Id
  slides: DirectorSlide[]
  savedAt: number
}

const database = new Dexie('UnsavedSchemes')
database.version(1).stores({ schemes: '[liveCasterId+userId]' })
const schemes = database.table<UnsavedScheme, [number, Id]>('schemes')

const logError = (error: unknown) => console.error('UnsavedSchemes:', error)

/** The local copy of a scheme's unsaved slides. It outlives the window and the client. Nothing here rejects. */
export function unsavedScheme({ liveCasterId }: Pick<DirectorProgram, 'liveCasterId'>) {
  // The sign-in may expire while the scheme is open.
  const userId = useStore().state.user?.id ?? 0

  return {
    async keep(slides: DirectorSlide[]): Promise<void> {
      const copy = { liveCasterId, userId, slides: cloneFnJSON(slides), savedAt: Date.now() }
      await schemes.put(copy).catch(logError)
    },
    find: async (): Promise<UnsavedScheme | undefined> =>
      (await schemes.get([liveCasterId, userId]).catch(logError)) ?? undefined,
    async remove(): Promise<void> {
      await schemes.delete([liveCasterId, userId]).catch(logError)
    },
  }
}

export type UnsavedCopy = ReturnType<typeof unsavedScheme>
