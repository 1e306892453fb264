/*
 * Checks when a stopped frame reader gives its camera back. `readCamera` starts a reader on a fake
 * track whose frames the test supplies by hand, and fake timers stand in for the waiting. The
 * reader works on a clone of the track, so the tests watch the clone's `readyState`.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { openCamera, readFrames } from './frame-reader'
import { trackStream } from './track-reader'

vi.mock('./track-reader')
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

class Track {
  readyState = 'live'
  copy?: Track
  /**
   * Remembers the clone, which stays live when the original is stopped.
   */
  clone = () => (this.copy = new Track())
  stop = () => (this.readyState = 'ended')
}

async function readCamera() {
  let source!: ReadableStreamDefaultController
  const cancel = vi.fn()
  vi.mocked(trackStream).mockReturnValue(new ReadableStream({ start: given => (source = given), cancel }))
  const track = new Track()
  const onFrame = vi.fn()
  const stop = readFrames(await openCamera(async () => track as never), onFrame)
  return { track, source, cancel, onFrame, stop }
}

it.each(['the reader', 'the track'])(
  'takes the frame that is on its way when %s is stopped, and only then opens a camera again',
  async stopped => {
    const { track, source, cancel, onFrame, stop } = await readCamera()
    if (stopped === 'the reader') stop()
    else track.stop()
    const reopened = openCamera(async () => ({ earlier: track.copy!.readyState }) as never)
    await vi.advanceTimersByTimeAsync(100)
    // With no frame yet, the stream is neither cancelled nor its track stopped, and `reopened` is
    // still pending.
    expect(cancel).not.toHaveBeenCalled()
    expect(track.copy!.readyState).toBe('live')

    const frame = { close: vi.fn() }
    source.enqueue(frame)
    expect(await reopened).toEqual({ earlier: 'ended' })
    expect(frame.close).toHaveBeenCalled()
    // The late frame is closed but not delivered.
    expect(onFrame).not.toHaveBeenCalled()
  },
)

it('frees a camera that gives no frame', async () => {
  const { track, stop } = await readCamera()
  stop()
  await vi.runAllTimersAsync()
  expect(track.copy!.readyState).toBe('ended')
})
