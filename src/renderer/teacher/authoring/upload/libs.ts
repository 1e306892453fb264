/** The upload's state, which the main process changes too. */
import { bridge } from '@/renderer/common/bridge'
import { LibsType, LibsUploadStatus } from '@/shared/constants'
import type { AddinLibs } from '@/shared/records/addin'
import { useStore } from '@/store'
import { cloneFnJSON } from '@vueuse/core'
import { libraries } from './libraries'

/** A plain copy. */
export const libsNow = (): AddinLibs => cloneFnJSON(useStore().state.addin.libs ?? {}) as AddinLibs

/** `failedmsg` is shown with the status `CANCEL`. */
export const setStatus = (status: LibsUploadStatus, failedmsg?: string): void =>
  useStore().dispatch('setAddin', { libs: { ...libsNow(), status, ...(failedmsg && { failedmsg }) } })

/** Also stops an upload: without its record nothing more is asked of the add-in. */
export function closeLibs(): void {
  const { dispatch } = useStore()
  const libs = libsNow()
  // The record names the pictures that the add-in has exported.
  for (const type of [LibsType.COLLECTION, LibsType.PAPER])
    if (libs[type]) dispatch('sendMacAddinMsg', { op: 'clearlocalfiles', type: libraries[type].localFiles })
  dispatch('setAddin', { libs: {} })
  bridge.send('close-libs')
}
