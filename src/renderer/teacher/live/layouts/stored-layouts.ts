import { storageAvailable } from '@/renderer/common/common-utils'
import type { LiveLayout } from '@/shared/records/live'
import { useStore } from '@/store'
import { cloneFnJSON } from '@vueuse/core'
import { cleanLayout } from './layout-rules'
import { liveSettingTable } from './live-database'

/** The id under which the user's live settings are kept. */
export function liveUid(): string {
  const { user } = useStore().state
  return String(user?.identityId || user?.id || '')
}

/** A writable copy of the layout that is being shown. */
export function currentLayout(): LiveLayout | null {
  return cloneFnJSON(useStore().state.live.currSlide)
}

/** Keeps the layout on this computer. Never rejects. */
export async function updateLocalSlide(layoutName: string, layout: LiveLayout): Promise<void> {
  await liveSettingTable.saveLiveSetting({ uid: liveUid(), layoutName, layout: cleanLayout(layout) })
}

const nameKey = () => `LiveLayoutName_${liveUid()}`

/** The layout that the user last saved to the service. */
export function storedLayoutName(): LiveLayout['name'] | undefined {
  const name = storageAvailable(localStorage) ? localStorage.getItem(nameKey()) : null
  return name === 'layout1' || name === 'layout2' || name === 'layout3' ? name : undefined
}

export function storeLayoutName(name: LiveLayout['name']): void {
  if (storageAvailable(localStorage)) localStorage.setItem(nameKey(), name)
}
