/** Access to the screen, camera and microphone. */
export interface Channels {
  calls: {
    'check-screen-permission': () => { result: MediaAccess }
    'check-media-access-permission': (options: { type: 'microphone' | 'camera' | 'screen' }) => MediaAccess
  }
}

/** The system's permission status for a capture device. */
export type MediaAccess = 'not-determined' | 'granted' | 'denied' | 'restricted' | 'unknown'
