// A shm id is the name of a broadcast channel, which reaches the client's other windows without the main process.
// Pictures travel on it as VP8: raw ones cost four times as much and arrive late.

export const codec = 'vp8'

/** A reader says this often that it is there. Nothing is encoded for a picture that nobody reads. */
export const heartbeatInterval = 1000

export type PictureMessage =
  | { op: 'read'; needsKeyFrame: boolean }
  | {
      op: 'frame'
      type: EncodedVideoChunkType
      timestamp: number
      data: Uint8Array
      colorSpace?: VideoColorSpaceInit
    }
  | { op: 'end' }
