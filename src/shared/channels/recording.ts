import type { Id } from '../records/id'

/** The lesson's screen recording, and the presentation file that goes with it. */
export interface Channels {
  sends: {
    /** The next piece of the WebM stream. Pieces of an earlier push are dropped. */
    'recorder-piece': { pushId: number; bytes: Uint8Array }
  }
  calls: {
    /** Hands the push address to the main process for safe keeping. False unless it is an RTMP address. */
    'recorder-keep-address': (address: { lessonId: Id; pushUrl: string }) => boolean
    'recorder-forget-address': () => void
    /** Starts a push in place of any other, and returns its id. Null if the lesson has no address. */
    'recorder-begin': (lesson: { lessonId: Id }) => number | null
    /** The rest of the stream still goes out, unless another push begins. Answers after 2 s at the latest. */
    'recorder-end': (push: { pushId: number }) => void

    /** Null unless the path is that of a presentation file. */
    'hash-origin-file': (path: string) => string | null
    /** Also null for a file above 100 MiB. */
    'read-origin-file': (path: string) => { content: Uint8Array<ArrayBuffer>; hash: string } | null
    /** Deletes temporary copies only. */
    'delete-origin-file': (path: string) => boolean
  }
  notices: {
    /** More of the stream has gone out. */
    'recorder-progress': { pushId: number }
    'recorder-failed': { pushId: number; reason: 'failed' | 'not-started' }
  }
}
