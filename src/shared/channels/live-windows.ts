import type { PreviewType } from '../live-engine'
import type { Id } from '../records/id'
import type { LiveLayout } from '../records/live'

/** The name under which another window can show one of the engine's pictures. Empty: the picture is gone. */
export interface SharedPicture {
  previewType: PreviewType
  shmId: Id | null
}

export type AvatarMessage = { op: 'UpdateLiveLayout'; data: { layout: LiveLayout['name'] } }

/** The preset window, the floating camera ("avatar") and the preview window of a live broadcast. */
export interface Channels {
  sends: {
    // The main process passes these six on to another window under the same name.
    'get-camera-shm': void
    'get-mix-shm': void
    'live-avatar-shm': SharedPicture
    'send-mix-shm': SharedPicture
    'live-avatar-volume': { volume: number; energy: number }
    'change-useWebGL': { enable: boolean }

    'open-live-preset': object | undefined
    'open-live-preview': object | undefined
    'close-live-preview': void
    'open-live-avatar': object | undefined
    'live-avatar-enable': { enable: boolean }
    'close-live-avatar': void
    'live-avatar-fold': { fold: boolean }
    'live-avatar-pressed': void
    'send-msg-live-to-avatar': AvatarMessage
  }
  calls: {
    /** Such as "window:4194307:0". Null while the floating camera is closed or shows another window's camera. */
    'get-avatar-mediasourceid': () => string | null
  }
  notices: {
    'get-camera-shm': void
    'get-mix-shm': void
    'live-avatar-shm': SharedPicture
    'send-mix-shm': SharedPicture
    'live-avatar-volume': { volume: number; energy: number }
    'change-useWebGL': { enable: boolean }
    'avatar-msg': AvatarMessage
    /** Closed by the system, or crashed; told to the window whose camera it showed. */
    'live-avatar-closed': void
  }
}
