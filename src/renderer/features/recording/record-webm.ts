interface Listeners {
  /** Called about ten times a second, in the order of the stream. */
  onPiece: (bytes: Uint8Array) => void
  /** The encoder has failed, or the captured screen or window has gone. */
  onBroken: () => void
}

/** Encodes a stream as WebM with H.264. `stop` resolves after the last piece. */
export function recordWebm(stream: MediaStream, { onPiece, onBroken }: Listeners) {
  const recorder = new MediaRecorder(stream, {
    mimeType: 'video/webm;codecs=h264',
    videoBitsPerSecond: 1_000_000,
  })
  // Reads can finish in any order, so each waits for the one before.
  let written = Promise.resolve()
  recorder.ondataavailable = ({ data }) => {
    if (data.size === 0) return
    written = written
      .then(() => data.arrayBuffer())
      .then(buffer => onPiece(new Uint8Array(buffer)))
      .catch(error => console.error('[writeToFFMPEG] exception:%s', error))
  }
  recorder.onerror = onBroken
  for (const track of stream.getVideoTracks()) track.onended = onBroken
  const stopped = new Promise(resolve => (recorder.onstop = resolve))
  recorder.start(100)

  async function stop(): Promise<void> {
    if (recorder.state !== 'inactive') recorder.stop()
    await stopped
    await written
  }
  return { recorder, stop }
}

export type WebmRecording = ReturnType<typeof recordWebm>
