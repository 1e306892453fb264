import type { Id } from '../records/id'

/** A picture or an audio clip of an exercise that is being inserted into a presentation. */
export interface ExerciseFile {
  problemId: Id
  /** Its number among the exercise's pictures or clips. */
  entry: number
  /** An https address, or a picture as a data URL. */
  address: string
}

/** A page of a Bilibili video: a video of its own, counted from 1. */
export interface BilibiliPage {
  page: number
  cid: number
}

/** The pages beside a presentation that is edited on macOS. */
export interface Channels {
  sends: {
    'close-problib': void
    'close-libs': void
    'close-moocvideo': void
    /** Hides the window and keeps it for the next video. */
    'close-webvideo': void
    'close-user': void
    /** True when a lesson's page shows slides, which these pages would cover. False once it makes way. */
    'covers-presentation': boolean
  }
  calls: {
    /** Messages to the add-in on macOS arrive; otherwise they are dropped. */
    'is-mac-addin-linked': () => boolean
    /** Saves the file where the presentation program can read it. Returns its path, or null on a failure. */
    'save-exercise-file': (file: ExerciseFile) => string | null
    /** Deletes all files that `save-exercise-file` has saved. */
    'delete-exercise-files': () => void
    /** The pages of the video with this `bvid`; empty if the site does not tell. */
    'fetch-bilibili-pages': (bvid: string) => BilibiliPage[]
  }
  notices: {
    /** Whether a blank can be added at the cursor in the presentation. */
    'blank-enable': { enable: boolean }
    /** Sends the page `webview` to another route. */
    router: string
  }
}
