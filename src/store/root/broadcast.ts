import type { LiveStatus } from '@/shared/constants'
import type { Id } from '@/shared/records/id'
import { setters } from '../setters'

/** What lesson page and director know of their live broadcast; the pushing pages keep more in module `live`. */
export interface BroadcastState {
  liveParams: {
    appId: string
    appToken: string
    streamType: string
    liveStatus: LiveStatus
    micMute: boolean
    speakerMute: boolean
    /** The lesson page shows a toast whenever one of them changes. */
    errorTitle: string
    errorCode: string | number
    feedback: boolean
    startTime: number | null
    /** The director's push. */
    liveId?: Id
    rtmpUrl?: string
  }
  pushLiveURL: string
  /** The lesson is pushed to an outside address. */
  enablePushUrlLive: boolean
}

export const broadcastState = (): BroadcastState => ({
  liveParams: {
    appId: '',
    appToken: '',
    streamType: 'video',
    liveStatus: -1,
    micMute: false,
    speakerMute: false,
    errorTitle: '',
    errorCode: '',
    feedback: false,
    startTime: null,
  },
  pushLiveURL: '',
  enablePushUrlLive: false,
})

export const broadcastMutations = setters<BroadcastState>()({
  setLiveParams: 'liveParams',
  setEnablePushUrlLive: 'enablePushUrlLive',
})
