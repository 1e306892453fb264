import type { BrowserDescription, MediaKind, PeerRecord, Privilege } from '@/shared/sfu-messages'
import type { BuiltinHandlerName, Producer, RtpParameters } from 'mediasoup-client/types'

export interface RoomOptions {
  roomId?: string
  peerId: string
  token: string
  displayName: string
  avatar?: string
  device: BrowserDescription
  /** Empty lets the library choose. */
  handlerName?: BuiltinHandlerName | ''
  useSimulcast?: boolean
  useSharingSimulcast?: boolean
  forceTcp?: boolean
  forceH264?: boolean
  forceVP9?: boolean
  /** Replaces the scalability mode of the VP9 encodings. */
  svc?: string
  /** Joins without opening the microphone first, so also on a machine that has none. */
  skipsMicrophoneCheck?: boolean
}

export type ProducerKey = 'audio' | 'video' | 'screen'

export interface ProducerRecord {
  id: string
  producer: Producer
  /** As in "opus" or "VP8". */
  codec: string
  track: MediaStreamTrack
  deviceLabel?: string
  type?: 'front' | 'back' | 'share'
}

export interface ConsumerRecord {
  id: string
  kind: MediaKind
  peerId: string
  producerId: string
  type: string
  /** It carries a shared screen. */
  share: boolean
  remotelyPaused: boolean
  rtpParameters: RtpParameters
  priority: number
  codec: string
  track: MediaStreamTrack
}

export interface Availability {
  uid: string
  available: boolean
  consumer: ConsumerRecord
}

export interface RoomEvents {
  joinedChannel: [{ code: 1 }]
  userJoined: [PeerRecord]
  userLeaveRoom: [{ peerId: string }]
  userAudioAvailable: [Availability]
  userVideoAvailable: [Availability]
  userScreenAvailable: [Availability]
  /** Also when the camera's track was replaced. */
  localVideoAvailable: [{ available: boolean; videoProduce: ProducerRecord }]
  userSubStreamAvailable: [{ available: false; screenProduce: ProducerRecord }]
  activeSpeaker: [{ uid: string; volume: number }]
  privilegeChanged: [{ privilege: Privilege }]
  shutProducer: [{ kind: MediaKind }]
  /** A microphone, camera or share could not be started. */
  captureFailed: [{ key: ProducerKey; error: unknown }]
  /** Its track ended by itself, and the producer was closed. */
  captureLost: [{ key: ProducerKey }]
  /** `closeCode` is the socket's, if the channel ended first. */
  exitRoom: [{ closeCode?: number }]
}

export type RaiseEvent = <Name extends keyof RoomEvents>(name: Name, ...args: RoomEvents[Name]) => void

export const codecOf = ({ codecs }: RtpParameters): string => codecs[0]?.mimeType.split('/')[1] ?? ''
