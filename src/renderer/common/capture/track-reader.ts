declare const MediaStreamTrackProcessor: new (source: { track: MediaStreamTrack; maxBufferSize: number }) => {
  readable: ReadableStream
}

/** Reads a track's frames, also while the window is minimised. Beyond `maxBufferSize` the oldest are dropped. */
export const trackReader = <Frame extends VideoFrame | AudioData>(
  track: MediaStreamTrack,
  maxBufferSize = 1,
): ReadableStreamDefaultReader<Frame> =>
  new MediaStreamTrackProcessor({ track, maxBufferSize }).readable.getReader()
