// The signalling between the meeting's room client and the SFU.
import type {
  DtlsParameters,
  IceCandidate,
  IceParameters,
  RtpCapabilities,
  RtpParameters,
  SctpCapabilities,
  SctpParameters,
} from 'mediasoup-client/types'

export const sfuPath = '/wswebrtc/'
/** The server closes the socket with this code when the client must not reconnect. */
export const finalCloseCode = 4000

export type MediaKind = 'audio' | 'video'
export type ProducerData = { share?: boolean; avatar?: string }

export interface BrowserDescription {
  flag: 'chrome' | 'firefox' | 'safari' | 'opera' | 'edge' | 'unknown'
  name: string
  version: string
}

export interface PeerRecord {
  id: string
  displayName: string
  avatar?: string
  producers?: { id: string; kind: MediaKind }[]
  /** Which of the peer's producers the server sends without being asked. */
  autoPub?: { autoPubAudio?: boolean; autoPubVideo?: boolean }
}

export interface Privilege {
  canProduceAudio?: boolean
  canProduceVideo?: boolean
}

/**
 * The ids in these three come from earlier messages: a transport's from the reply to
 * createWebRtcTransport, a consumer's from "newConsumer".
 */
type OfTransport = { transportId: string }
type OfProducer = { producerId: string }
type OfConsumer = { consumerId: string }

/** Client to server: each method with its data and reply. */
export interface SfuRequests {
  /**
   * Comes first, because a mediasoup device must load these capabilities before it can create
   * transports or give the rtpCapabilities that "join" sends.
   */
  getRouterRtpCapabilities(data: object): RtpCapabilities
  /**
   * The reply describes the server's end; the client builds its own transport from it and uses the
   * same id as transportId later.
   */
  createWebRtcTransport(data: { forceTcp: boolean; producing: boolean; consuming: boolean }): {
    id: string
    iceParameters: IceParameters
    iceCandidates: IceCandidate[]
    dtlsParameters: DtlsParameters
    sctpParameters?: SctpParameters
  }
  connectWebRtcTransport(data: OfTransport & { dtlsParameters: DtlsParameters }): void
  join(data: {
    displayName: string
    avatar?: string
    device: BrowserDescription
    rtpCapabilities: RtpCapabilities
    sctpCapabilities?: SctpCapabilities
  }): { peers: PeerRecord[] }
  /**
   * The id returned is the new producer's, which mediasoup-client needs to finish its own produce
   * call.
   */
  produce(data: OfTransport & { kind: MediaKind; rtpParameters: RtpParameters; appData: ProducerData }): {
    id: string
  }
  /**
   * The reply is empty; what the client needs to consume arrives in the server's "newConsumer"
   * request.
   */
  wantConsume(data: OfProducer & { peerId: string }): void
  closeProducer(data: OfProducer): void
  pauseProducer(data: OfProducer): void
  resumeProducer(data: OfProducer): void
  pauseConsumer(data: OfConsumer): void
  resumeConsumer(data: OfConsumer): void
  /**
   * The transport stays; the client applies the returned parameters to its own end.
   */
  restartIce(data: OfTransport): IceParameters
  /**
   * Layers count from 0, the lowest quality.
   */
  setConsumerPreferredLayers(data: OfConsumer & { spatialLayer: number; temporalLayer: number }): void
  setConsumerPriority(data: OfConsumer & { priority: number }): void
  requestConsumerKeyFrame(data: OfConsumer): void
  getTransportStats(data: OfTransport): object[]
  getProducerStats(data: OfProducer): object[]
  getConsumerStats(data: OfConsumer): object[]
}

export type SfuMethod = keyof SfuRequests
/**
 * Looks up a method's data by its name: for "closeProducer" it is { producerId: string }.
 */
export type SfuData<Method extends SfuMethod> = Parameters<SfuRequests[Method]>[0]
export type SfuReply<Method extends SfuMethod> = ReturnType<SfuRequests[Method]>

/** The data of "newConsumer", the server's only request. */
export interface NewConsumer {
  peerId: string
  producerId: string
  /**
   * The consumer's own id, sent back as consumerId to pause or resume it.
   */
  id: string
  kind: MediaKind
  rtpParameters: RtpParameters
  type: string
  appData: ProducerData
  /**
   * The state at the start; "consumerPaused" and "consumerResumed" tell of later changes.
   */
  producerPaused: boolean
}

/** Server to client. */
export interface SfuNotifications {
  newPeer: PeerRecord
  peerClosed: { peerId: string }
  newProducer: OfProducer & { peerId: string; kind: MediaKind }
  consumerClosed: OfConsumer
  consumerPaused: OfConsumer
  consumerResumed: OfConsumer
  activeSpeaker: { peerId: string; volume: number }
  privilegeChanged: { privilege: Privilege }
  shutProducer: OfProducer
}

/**
 * Indexing the mapped type by its own keys makes a union with one member per method, so a check of
 * `method` narrows `data`: "peerClosed" leaves { peerId: string }.
 */
export type SfuNotification = {
  [Method in keyof SfuNotifications]: { method: Method; data: SfuNotifications[Method] }
}[keyof SfuNotifications]
