/** The recording of the director's lesson window. The page encodes; the main process owns file, push and MP4. */
export interface Channels {
  sends: {
    /** The next piece of the WebM stream. */
    'director-recording-piece': { recordingId: number; bytes: Uint8Array }
    /** Closes file and push, and starts the transcoding. Closing the window does the same. */
    'director-recording-end': { recordingId: number }
    /** Tries a failed transcoding again. Only a finished recording of this run of the client is accepted. */
    'start-transcoding': { filePath: string }
  }
  calls: {
    /** Starts a new file in the folder of the settings and, with an address, a push. Returns its id. */
    'director-recording-begin': (recording: { title: string; startTime: number; rtmpUrl?: string }) => number
    /** Where recordings go unless the teacher has chosen a folder. */
    'get-desktop-folder': () => string
  }
  notices: {
    /** The file is still being written. */
    'director-push-failed': { recordingId: number }
    /** Whether the network has stopped taking the push. It may go on by itself. */
    'director-push-stalled': { recordingId: number; isStalled: boolean }
  }
}
