/*
 * Describes the codecs and RTP header extensions that the media server offers, Opus for sound and
 * VP8 for pictures. `Consumer` takes payload types and clock rates from the same `codecs`, so that
 * its packets match what was negotiated.
 */
import type { RtpCapabilities, RtpCodecCapability } from 'mediasoup-client/types'

export const extensionUris = {
  mid: 'urn:ietf:params:rtp-hdrext:sdes:mid',
  rid: 'urn:ietf:params:rtp-hdrext:sdes:rtp-stream-id',
  level: 'urn:ietf:params:rtp-hdrext:ssrc-audio-level',
} as const

/**
 * `satisfies` checks the shape but keeps the exact type of each entry. So the compiler knows that
 * only video has `rtcpFeedback`, which `Consumer` tests for with `in`.
 */
export const codecs = {
  audio: { kind: 'audio', mimeType: 'audio/opus', clockRate: 48_000, channels: 2, preferredPayloadType: 100 },
  video: {
    kind: 'video',
    mimeType: 'video/VP8',
    clockRate: 90_000,
    preferredPayloadType: 101,
    rtcpFeedback: [
      { type: 'nack' },
      { type: 'nack', parameter: 'pli' },
      { type: 'ccm', parameter: 'fir' },
      { type: 'goog-remb' },
    ],
  },
} satisfies Record<string, RtpCodecCapability>

/** Neither retransmission streams nor transport-wide feedback are offered, so neither has to be handled. */
export const routerCapabilities: RtpCapabilities = {
  codecs: [codecs.audio, codecs.video],
  headerExtensions: [
    { kind: 'audio', uri: extensionUris.mid, preferredId: 1 },
    { kind: 'video', uri: extensionUris.mid, preferredId: 1 },
    { kind: 'video', uri: extensionUris.rid, preferredId: 2 },
    { kind: 'audio', uri: extensionUris.level, preferredId: 10 },
  ],
}
