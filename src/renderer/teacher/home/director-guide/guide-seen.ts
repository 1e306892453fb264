import { storageAvailable } from '@/renderer/common/common-utils'

const key = 'LumoraDirectorGuide'

export const hasSeenGuide = (): boolean => localStorage.getItem(key) !== null

/** If the storage is unusable, the guide shows again next time. */
export function rememberGuide(): void {
  if (storageAvailable(localStorage)) localStorage.setItem(key, 'true')
}
