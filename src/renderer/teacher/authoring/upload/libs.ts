/** The upload's state, which the main process changes too. */
import { bridge } from '@/renderer/common/bridge'
import { LibsUploadStatus } from '@/shared/constants'
import type { AddinLibs } from '@/shared/records/addin'
import { useStore } from '@/store'

/** A plain copy. */
export const libsNow = (): AddinLibs =>
  JSON.parse(JSON.stringify(useStore().state.addin.libs ?? {})) as AddinLibs

export const setStatus = (status: LibsUploadStatus): void =>
  useStore().dispatch('setAddin', { libs: { ...libsNow(), status } })

/** Also stops an upload: without its record nothing more is asked of the add-in. */
export function closeLibs(): void {
  useStore().dispatch('setAddin', { libs: {} })
  bridge.send('close-libs')
}
