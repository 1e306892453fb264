/*
 * Watches the live's settings and, while the caller is active and a layout is chosen, refreshes
 * the placeholder and saves the settings, both in the database under user and layout and in local
 * storage.
 */
import { storageAvailable } from '@/renderer/common/common-utils'
import { liveConfig } from '@/renderer/features/live/source-config'
import { LiveCanvasLayout } from '@/shared/constants'
import { useStore } from '@/store'
import { watch } from 'vue'
import { liveSettingTable } from '../layouts/live-database'
import { liveUid } from '../layouts/stored-layouts'
import { pushPlaceholder } from './use-sources'

function store(key: string, value: object): void {
  if (storageAvailable(localStorage)) localStorage.setItem(key, JSON.stringify(value))
}

/** Writes each change of a video live's settings to where the floating camera and the next live read them. */
export function useConfigMirror(isActive: () => boolean): void {
  const { state } = useStore()

  // Without `deep`, this runs when `liveConfig` returns another object, not on a change inside the
  // same one.
  watch(liveConfig, deviceConfig => {
    const layout = state.live.currSlide?.name
    if (!isActive() || !layout) return
    pushPlaceholder()
    const { camera, screen } = deviceConfig
    // In other layouts, or with the camera off, the earlier entry stays as it was.
    if (layout === LiveCanvasLayout.USER_OVERLAY && camera.enable)
      store('UpdateLayout', { layout, camera, screen })
    void liveSettingTable.saveLiveSetting({ uid: liveUid(), layoutName: layout, deviceConfig })
    store('VarizadaConfig', deviceConfig)
  })
}
