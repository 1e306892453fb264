declare const MediaStreamTrackProcessor: new (source: { track: MediaStreamTrack; maxBufferSize: number }) => {
  readable: ReadableStream
}

/** A track's frames, also while the window is minimised. Beyond `maxBufferSize` the oldest are dropped. */
export const trackStream = <Frame>(track: MediaStreamTrack, maxBufferSize: number): ReadableStream<Frame> =>
  new MediaStreamTrackProcessor({ track, maxBufferSize }).readable
