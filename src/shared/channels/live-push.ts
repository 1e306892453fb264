import type { PushStats } from '../live-engine'

/** `refused`: the receiver answered and did not take the stream. */
export type PushFailure = 'refused' | 'network' | 'not-started'

/** Totals since the push began, as ffmpeg reports them. */
export interface PushProgress {
  pushId: number
  /** Undefined for a push without video. */
  frames?: number
  bytes: number
  /** The length of the stream so far, in milliseconds. */
  time: number
  usage: Pick<PushStats, `${'cpu' | 'memory'}_${'total' | 'app'}_usage`>
}

/** The live engine's push. A window has one at a time and numbers them itself. */
export interface Channels {
  sends: {
    /** Replaces the window's running push. */
    'live-push-begin': { pushId: number; pushUrl: string }
    /** The next piece of the FLV stream. Pieces of an earlier push are dropped. */
    'live-push-piece': { pushId: number; bytes: Uint8Array }
    'live-push-end': { pushId: number }
  }
  calls: {
    /** Keeps these windows of ours, by native id, out of screen captures. Answers whether anything has changed. */
    'live-exclude-windows': (ids: number[]) => boolean
  }
  notices: {
    /** About twice a second, once the receiver has accepted the stream. */
    'live-push-progress': PushProgress
    'live-push-failed': { pushId: number; reason: PushFailure }
  }
}
