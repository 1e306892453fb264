import type { ShareInfo } from '@/shared/records/meeting'
import { shallowRef } from 'vue'

/** What the user chose to share. The store's `shareInfo` is overwritten when another member shares. */
export const ownShareSource = shallowRef<ShareInfo>()
