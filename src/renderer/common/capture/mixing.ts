/**
 * For an audio graph that is recorded and not heard: its large blocks lose nothing on a busy computer, and without an
 * output device it keeps running when the speaker is unplugged.
 */
export const mixing = { latencyHint: 'playback', sinkId: { type: 'none' } } as AudioContextOptions
