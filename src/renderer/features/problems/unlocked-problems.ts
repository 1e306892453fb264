/** The ids of the problems sent in this lesson: in the store, and in local storage to survive a restart. */
import type { Id } from '@/shared/records/id'
import { useStore } from '@/store'

const key = 'unlockedproblem'
const lessonKey = 'unlockedproblem-lesson'

export function addUnlockedProblems(ids: Id[] = []): void {
  const { state, dispatch } = useStore()
  const all = [...new Set([...ids, ...state.unlockproblem, ...storedIds()].map(String))]
  if (all.length === 0) return
  if (all.length !== state.unlockproblem.length) dispatch('setUnlockproblem', all)
  try {
    localStorage.setItem(key, all.join())
  } catch (error) {
    console.error('unlockedproblem:', error)
  }
}

const storedIds = () => (localStorage.getItem(key) ?? '').split(',').filter(id => id && id !== 'undefined')

/** The list outlives a lesson that is only left, and must not count in the next one. */
export function resumeUnlockedProblems(lessonId: Id): void {
  if (localStorage.getItem(lessonKey) !== String(lessonId)) clearUnlockedProblems()
  localStorage.setItem(lessonKey, String(lessonId))
  addUnlockedProblems()
}

export function clearUnlockedProblems(): void {
  useStore().dispatch('setUnlockproblem', [])
  localStorage.removeItem(key)
}
