/*
 * Logs one of two click events, depending on whether the presentation's id is in a list kept in
 * localStorage, and adds an id that is not there yet.
 */
import { reportClickLog } from '@/renderer/features/lesson/report-click'
import { sameId, type Id } from '@/shared/records/id'

const key = 'showpptlist'

/** Reports whether a show resumes a presentation or starts a new one. */
export function reportShow(presentation: Id | undefined): void {
  if (!presentation) return
  // Unreadable JSON or a failing storage is only logged, so it does not reach the caller.
  try {
    const shown = JSON.parse(localStorage.getItem(key) ?? '[]') as Id[]
    const isResumed = shown.some(id => sameId(id, presentation))
    reportClickLog(isResumed ? '退出全屏继续放映' : '选择新课件放映')
    if (!isResumed) localStorage.setItem(key, JSON.stringify([...shown, presentation]))
  } catch (error) {
    console.error(`[${key}] exception:%s`, error)
  }
}
