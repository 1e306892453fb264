import { storageAvailable } from '@/renderer/common/common-utils'
import { useStore } from '@/store'
import SparkMD5 from 'spark-md5'
import type { ProblemGroup } from './generated-problem'

const storageKey = 'AI_PROBLEMS'
/** So many presentations of a user are kept. The storage is small, and all pages of the client need it. */
const maxCached = 20

/** By the user's id and the presentation's path. */
type Cache = Record<string, Record<string, { id: string; groups: ProblemGroup[] }>>

function readCache(): Cache {
  try {
    return (JSON.parse(localStorage.getItem(storageKey) ?? '{}') ?? {}) as Cache
  } catch {
    return {}
  }
}

const getCurrPPTData = (path: string) =>
  (path && readCache()[useStore().state.user?.id ?? '']?.[path]) || null

const getMD5 = (path: string) => (path ? SparkMD5.hash(path) : null)

/** The presentation's id on the service. */
export const idOf = (path: string) => getCurrPPTData(path)?.id ?? getMD5(path) ?? undefined

export function cacheProblems(path: string | null, groups: ProblemGroup[]): void {
  const userId = useStore().state.user?.id
  if (!userId || !path || !storageAvailable(localStorage)) return
  const cache = readCache()
  const others = Object.entries(cache[userId] ?? {}).filter(([other]) => other !== path)
  const kept = Object.fromEntries(others.slice(1 - maxCached))
  cache[userId] = { ...kept, [path]: { id: idOf(path)!, groups } }
  try {
    localStorage.setItem(storageKey, JSON.stringify(cache))
  } catch (error) {
    console.error('Keeping the questions failed:', error)
  }
}
