import type { Id } from '@/shared/records/id'
import { StorageSerializers, useLocalStorage } from '@vueuse/core'

/**
 * A live of which the service has not heard the end, kept for whoever comes back to its lesson. "OpenLive" is the client's
 * own, which only a crash of the page leaves behind; "PushUrlLive" is one that an outside tool sends.
 */
export const useLeftLive = (key: 'OpenLive' | 'PushUrlLive') =>
  useLocalStorage<{ lessonId: Id; liveId: Id } | null>(key, null, { serializer: StorageSerializers.object })
