/*
 * Joins a room over a signalling channel, sets up one transport for each direction and turns the
 * server's messages into events for the owner. The channel drives it: each opening runs the whole
 * handshake of `joinRoom`, each drop closes the transports with all they carry, and the channel's
 * end closes the client. Local devices can be switched on only after the handshake, when
 * `producers` has been attached. Requests and notifications from the server go to `consumers`, to
 * the list of peers or straight out as events.
 */
import { useEventListener } from '@vueuse/core'
import { deployment } from '@/shared/deployment'
import {
  sfuPath,
  type NewConsumer,
  type PeerRecord,
  type SfuData,
  type SfuMethod,
  type SfuNotification,
} from '@/shared/sfu-messages'
import type { IncomingRequest } from '@/shared/signalling-peer'
import type { Device, Transport } from 'mediasoup-client/types'
import { effectScope, watch } from 'vue'
import { captureRawMicrophone } from '@/renderer/common/capture/capture'
import { useDeviceChoice } from '../devices/device-choice'
import { Emitter } from '@/renderer/common/emitter'
import { RoomConsumers } from './room-consumers'
import { RoomProducers } from './room-producers'
import type { RaiseEvent, RoomEvents, RoomOptions } from './room-types'
import { SignallingChannel } from './signalling-channel'

const heartbeatInterval = 15_000
const microphoneCheckTime = 120_000

function signallingUrl({ roomId, peerId, token, forceH264, forceVP9 }: RoomOptions): string {
  const query = new URLSearchParams({ roomId: roomId || '666666', peerId, token })
  // If both codecs are forced, H264 wins.
  if (forceH264) query.set('forceH264', 'true')
  else if (forceVP9) query.set('forceVP9', 'true')
  return `wss://${deployment.sfu.host}${sfuPath}?${query}`
}

/**
 * Logs a failure and drops the result, so the returned promise never rejects. Without any work it
 * resolves too, which covers a `?.` call on a producer that doesn't exist.
 */
const logged = (name: string, work?: Promise<unknown>): Promise<void> =>
  Promise.resolve(work).then(
    () => {},
    (error: unknown) => console.error(`[${name}] exception:%s`, error),
  )

/**
 * One window's connection to one room of the SFU. It joins again by itself when the socket drops; the owner
 * then switches its devices on again. Events come on the next turn of the event loop, in order.
 */
export class SfuRoomClient extends Emitter<RoomEvents> {
  private closed = false
  /**
   * Created once by `join` and kept while it reconnects, so its presence also tells that the
   * client has been started.
   */
  private channel?: SignallingChannel
  private sendTransport?: Transport
  private recvTransport?: Transport
  /** Aborted when the socket drops, which ends a handshake that is under way. */
  private connection = new AbortController()
  private heartbeatTimer?: ReturnType<typeof setInterval>
  /**
   * The peers reported to the owner. The set outlives a drop, so that the rejoin can tell who has
   * left in the meantime.
   */
  private readonly peerIds = new Set<string>()
  /**
   * Detached, so it doesn't end with whatever Vue scope is active at its creation. `close` has to
   * stop it.
   */
  private readonly scope = effectScope(true)
  /**
   * The delay lets the method that raises an event finish its changes first, and lets the owner
   * swap its listeners after calling `close` or just before.
   */
  private readonly raise: RaiseEvent = (name, ...args) => void setTimeout(() => this.emit(name, ...args))
  private readonly consumers = new RoomConsumers(this.raise)
  private readonly producers: RoomProducers

  constructor(private readonly options: RoomOptions) {
    super()
    this.producers = new RoomProducers(options, this.raise)
  }

  join(): void {
    // Only the first call has an effect, and none has after `close`, so a late timer of the owner
    // can't start a finished client.
    if (this.closed || this.channel) return
    const choice = useDeviceChoice()
    this.scope.run(() => {
      watch(
        () => choice.video,
        () => this.producers.followCameraChoice(),
      )
      // After a network change the old connection may be dead, which would take minutes to show.
      useEventListener(window, 'online', () => this.channel?.reopen())
    })
    this.channel = new SignallingChannel(signallingUrl(this.options), {
      onOpen: () => this.onOpen(),
      onDisconnected: () => this.closeTransports(),
      onFailed: attempt => console.error('[SfuRoomClient] connection attempt %d failed', attempt),
      onClose: code => this.close(code),
      onRequest: request => void this.onRequest(request),
      onNotification: (method, data) => this.onNotification({ method, data } as SfuNotification),
    })
  }

  /** Ends the client for good and frees its devices. */
  close(closeCode?: number): void {
    if (this.closed) return
    // Set before anything is shut down, so a callback from the closing channel that leads back
    // here returns at once.
    this.closed = true
    this.scope.stop()
    this.channel?.close()
    this.closeTransports()
    clearInterval(this.heartbeatTimer)
    // The producers and consumers were dropped without events, so the owner has to take this one
    // as the end of them all.
    this.raise('exitRoom', { closeCode })
  }

  getConsumers = () => this.consumers.records
  getProducer = () => this.producers.records
  /** A remote camera is received only while it is held. Returns the function that releases it. */
  holdVideo = (consumerId: string) => this.consumers.hold(consumerId)

  // The three `enable` operations resolve with whether the producer exists, and reject while the room is not joined.
  enableLocalAudio = () => this.producers.enableLocalAudio()
  enableWebcam = () => this.producers.enableWebcam()
  enableShare = (sourceId?: string) => this.producers.enableShare(sourceId)
  disableLocalAudio = () => this.producers.disable('audio')
  disableWebcam = () => this.producers.disable('video')
  disableShare = () => this.producers.disable('screen')
  setMicrophone = (on: boolean) => (on ? this.enableLocalAudio() : this.disableLocalAudio())
  setCamera = (on: boolean) => (on ? this.enableWebcam() : this.disableWebcam())
  /**
   * A source id starts the share or replaces the running one; null or an empty id ends it.
   */
  setScreenShare = (sourceId: string | null) => (sourceId ? this.enableShare(sourceId) : this.disableShare())
  /**
   * Muting keeps the producer and the device open, unlike `disableLocalAudio`, which closes both.
   */
  muteMic = () => logged('muteMic', this.producers.setMicPaused(true))
  unmuteMic = () => logged('unmuteMic', this.producers.setMicPaused(false))
  changeWebcam = () => logged('changeWebcam', this.producers.changeWebcam())
  changeWebcamResolution = () => this.producers.changeWebcamResolution()

  enableAudioOnly(): Promise<void> {
    // Remote cameras and shares are paused without the grace time. Of the local devices only the
    // camera is switched off, so a share of one's own goes on.
    this.consumers.setAudioOnly(true)
    return this.disableWebcam()
  }

  /** The camera is not reopened. */
  disableAudioOnly(): void {
    // Brings back shares and the cameras that are held. A camera without a view stays paused.
    this.consumers.setAudioOnly(false)
  }

  async restartIce(): Promise<void> {
    try {
      for (const transport of [this.sendTransport, this.recvTransport]) {
        if (!transport) continue
        // The server has to issue new ICE parameters before the local transport can restart with
        // them.
        const iceParameters = await this.request('restartIce', { transportId: transport.id })
        await transport.restartIce({ iceParameters })
      }
    } catch (error) {
      console.error('[restartIce] exception:%s', error)
    }
  }

  setMaxSendingSpatialLayer = (layer: number) =>
    logged('setMaxSendingSpatialLayer', this.videoProducer?.setMaxSpatialLayer(layer))
  setConsumerPreferredLayers = (consumerId: string, spatialLayer: number, temporalLayer: number) =>
    this.send({ op: 'setConsumerPreferredLayers', data: { consumerId, spatialLayer, temporalLayer } })
  setConsumerPriority = (consumerId: string, priority: number) =>
    this.send({ op: 'setConsumerPriority', data: { consumerId, priority } })
  requestConsumerKeyFrame = (consumerId: string) =>
    this.send({ op: 'requestConsumerKeyFrame', data: { consumerId } })

  /** Any request whose reply is of no interest. A failure is logged. */
  send<Method extends SfuMethod>({ op, data }: { op: Method; data: SfuData<Method> }): void {
    void logged(op, this.request(op, data))
  }

  // Statistics are undefined when their object does not exist.
  getSendTransportRemoteStats = () => this.transportStats(this.sendTransport)
  getRecvTransportRemoteStats = () => this.transportStats(this.recvTransport)
  getAudioRemoteStats = () => this.producerStats(this.producers.records.audio?.id)
  getVideoRemoteStats = () => this.producerStats(this.videoProducer?.id)
  getConsumerRemoteStats = (consumerId: string) =>
    this.consumers.records.has(consumerId) ? this.request('getConsumerStats', { consumerId }) : undefined
  getSendTransportLocalStats = () => this.sendTransport?.getStats()
  getRecvTransportLocalStats = () => this.recvTransport?.getStats()
  getAudioLocalStats = () => this.producers.records.audio?.producer.getStats()
  getVideoLocalStats = () => this.videoProducer?.getStats()
  getConsumerLocalStats = (consumerId: string) => this.consumers.consumerOf(consumerId)?.getStats()

  private get videoProducer() {
    const { video, screen } = this.producers.records
    // The camera goes before the share, so with both running, the layers and the video statistics
    // are the camera's.
    return (video ?? screen)?.producer
  }

  private transportStats(transport?: Transport) {
    return transport && this.request('getTransportStats', { transportId: transport.id })
  }

  private producerStats(producerId?: string) {
    return producerId ? this.request('getProducerStats', { producerId }) : undefined
  }

  private async request<Method extends SfuMethod>(method: Method, data: SfuData<Method>) {
    // The method is async, so a missing channel becomes a rejection, which `send` logs, and not an
    // exception in the caller.
    if (!this.channel) throw new Error('The room is not joined')
    return this.channel.request(method, data)
  }

  private onOpen(): void {
    // An aborted controller can't be used again, so each opening gets its own. The handshake
    // receives its signal as an argument, so one that began on an earlier socket still sees its
    // own abort and not the new signal.
    this.connection = new AbortController()
    const { signal } = this.connection
    this.joinRoom(signal).catch((error: unknown) => {
      // After a drop the next opening starts over.
      if (signal.aborted) return
      console.error('[joinRoom] exception:%s', error)
      // A failure while the socket is up ends the client, for example a microphone that can't be
      // opened or a join that is refused. There is no close code then.
      this.close()
    })
    // Doesn't wait for the handshake, which may take longer than the 15 seconds between two
    // heartbeats.
    this.sendXinTiao()
  }

  /** Starts the heartbeat anew. */
  private sendXinTiao(): void {
    // Each reopening comes through here, and the timer of the last one would otherwise go on
    // beside the new one.
    clearInterval(this.heartbeatTimer)
    this.heartbeatTimer = setInterval(() => this.channel?.notify('heartbeat'), heartbeatInterval)
  }

  private async joinRoom(signal: AbortSignal): Promise<void> {
    const { displayName, avatar, handlerName, skipsMicrophoneCheck } = this.options
    // Waits for one part of the handshake and then throws if the socket has dropped meanwhile, so
    // that an outdated handshake ends at that point.
    const step = async <Result>(work: Promise<Result>) => {
      const result = await work
      signal.throwIfAborted()
      return result
    }
    const { Device } = await step(import('mediasoup-client'))
    const device = new Device({ handlerName: handlerName || undefined })
    const routerRtpCapabilities = await step(this.request('getRouterRtpCapabilities', {}))
    // Has to come before the transports, which the library refuses to create on a device that
    // isn't loaded.
    await step(device.load({ routerRtpCapabilities }))
    if (!skipsMicrophoneCheck) await step(checkMicrophone(signal))
    const transport = (this.sendTransport = await this.createTransport(device, true))
    // Receiving is prepared before the join, because `onRequest` rejects a `newConsumer` that
    // finds no transport.
    this.recvTransport = await this.createTransport(device, false)
    const { rtpCapabilities, sctpCapabilities } = device
    const self = { displayName, avatar, device: this.options.device, rtpCapabilities, sctpCapabilities }
    const { peers } = await step(this.request('join', self))

    // Comes before `joinedChannel`, since the owner answers that event by switching its devices
    // on, which fails while nothing is attached.
    this.producers.attach({ channel: this.channel!, device, transport })
    this.raise('joinedChannel', { code: 1 })
    // The reply lists the producers that exist now. What was received before the drop and isn't
    // among them is reported as switched off.
    this.consumers.announceMissing(peers.flatMap(({ producers = [] }) => producers.map(({ id }) => id)))
    // If a and b were known and the reply names only b, a is reported as gone. Deleting from a set
    // during the loop over it is allowed.
    for (const peerId of this.peerIds) if (!peers.some(({ id }) => id === peerId)) this.removePeer(peerId)
    // Peers from before the drop are reported once more, so a listener to `userJoined` has to cope
    // with repeats.
    for (const peer of peers) this.addPeer(peer)
  }

  private async createTransport(device: Device, producing: boolean): Promise<Transport> {
    const forceTcp = Boolean(this.options.forceTcp)
    const reply = await this.request('createWebRtcTransport', { forceTcp, producing, consuming: !producing })
    // With no ICE servers the connection does without STUN and TURN and relies on the candidates
    // in the server's reply.
    const settings = { ...reply, iceServers: [] }
    const transport = producing ? device.createSendTransport(settings) : device.createRecvTransport(settings)
    const transportId = transport.id
    // Limits the reopening to transports that once worked. One that never gets through would
    // otherwise reopen the channel, join, fail and reopen without end.
    let hasConnected = false
    transport.on('connectionstatechange', state => {
      // After an outage that the socket has survived, pictures and sound would stay dead.
      if (state === 'failed' && hasConnected) this.channel?.reopen()
      hasConnected ||= state === 'connected'
    })
    // The library raises this when the transport is first used and holds the work back until
    // `done` or `fail` is called.
    transport.on('connect', ({ dtlsParameters }, done, fail) => {
      this.request('connectWebRtcTransport', { transportId, dtlsParameters }).then(done, fail)
    })
    // `done` receives the server's reply, from which the library takes the producer's id. Later
    // requests such as `closeProducer` name the producer by it.
    transport.on('produce', ({ kind, rtpParameters, appData }, done, fail) => {
      this.request('produce', { transportId, kind, rtpParameters, appData }).then(done, fail)
    })
    return transport
  }

  private closeTransports(): void {
    // Besides ending the handshake, this releases the microphone that `checkMicrophone` holds.
    this.connection.abort()
    this.sendTransport?.close()
    this.recvTransport?.close()
    this.sendTransport = this.recvTransport = undefined
    this.producers.detach()
    this.consumers.detach()
  }

  private addPeer(peer: PeerRecord): void {
    this.peerIds.add(peer.id)
    this.raise('userJoined', peer)
    if (!peer.autoPub) return
    // Only what the server doesn't push by itself is asked for. With audio pushed and video not, a
    // peer's camera leads to a `wantConsume` and the microphone doesn't.
    const isPushed = { audio: peer.autoPub.autoPubAudio, video: peer.autoPub.autoPubVideo }
    for (const { id, kind } of peer.producers ?? []) {
      if (!isPushed[kind]) this.send({ op: 'wantConsume', data: { producerId: id, peerId: peer.id } })
    }
  }

  private removePeer(peerId: string): void {
    this.peerIds.delete(peerId)
    this.raise('userLeaveRoom', { peerId })
  }

  private async onRequest({ method, data, accept, reject }: IncomingRequest): Promise<void> {
    if (method !== 'newConsumer') return
    try {
      // The case between a drop and the next handshake, when the old transport is gone and the new
      // one isn't there yet.
      if (!this.recvTransport) throw new Error('There is no transport to receive on')
      await this.consumers.consume(this.recvTransport, this.channel!, data as NewConsumer)
      // The server hears of success only once the local consumer exists and its record is stored.
      accept()
    } catch (error) {
      console.error('[newConsumer] exception:%s', error)
      reject(500, (error as Error).message)
    }
  }

  private onNotification({ method, data }: SfuNotification): void {
    switch (method) {
      case 'newPeer':
        // The empty list means that nothing is requested yet. Each `newProducer` that follows asks
        // for its own stream.
        return this.addPeer({ ...data, producers: [] })
      case 'peerClosed':
        return this.removePeer(data.peerId)
      case 'newProducer':
        return this.send({ op: 'wantConsume', data: { producerId: data.producerId, peerId: data.peerId } })
      case 'consumerClosed':
        return this.consumers.onClosed(data.consumerId)
      case 'consumerPaused':
      case 'consumerResumed':
        return this.consumers.onRemotePause(data.consumerId, method === 'consumerPaused')
      case 'activeSpeaker':
        return this.raise('activeSpeaker', { uid: data.peerId, volume: data.volume })
      case 'privilegeChanged':
        return this.raise('privilegeChanged', { privilege: data.privilege })
      case 'shutProducer': {
        const isCamera = data.producerId === this.producers.records.video?.id
        return this.raise('shutProducer', { kind: isCamera ? 'video' : 'audio' })
      }
    }
  }
}

/** Joining needs access to the microphone. It is held, muted, for two minutes or until the connection ends. */
async function checkMicrophone(connection: AbortSignal): Promise<void> {
  const track = await captureRawMicrophone(useDeviceChoice().microphone)
  track.enabled = false
  // The connection may have ended while the microphone was being opened. Its abort event is over
  // by then, so the listener below would never run.
  if (connection.aborted) return track.stop()
  connection.addEventListener('abort', () => track.stop())
  // Whichever comes first, the timer or the abort, frees the microphone; stopping a track again
  // has no effect.
  setTimeout(() => track.stop(), microphoneCheckTime)
}
