import { sameId, type Id } from '@/shared/records/id'

const storageKey = 'modelTipsLesson'
const maxLessons = 3

/** True once in each of the first three lessons: the tip about the other modes is due. */
export function claimModelTip(lessonId: Id, storage: Pick<Storage, 'getItem' | 'setItem'>): boolean {
  try {
    const lessons = JSON.parse(storage.getItem(storageKey) ?? '[]') as Id[]
    if (lessons.length >= maxLessons || lessons.some(id => sameId(id, lessonId))) return false
    storage.setItem(storageKey, JSON.stringify([...lessons, lessonId]))
    return true
  } catch {
    return false
  }
}
