/*
 * Serves one client over its signalling socket: requests are looked up in a table of handlers,
 * which create transports, publish producers to the room and set up consumers of other peers'
 * producers. A client creates its transports, joins, and only then may produce or consume. The
 * room calls back with producer changes, which are passed on to the client when it has a matching
 * consumer. Ending the peer takes it out of the room and releases its consumers and transports.
 */
import {
  finalCloseCode,
  type NewConsumer,
  type SfuData,
  type SfuMethod,
  type SfuReply,
} from '@/shared/sfu-messages'
import { SignallingPeer, type IncomingRequest } from '@/shared/signalling-peer'
import type { WebSocket } from 'ws'
import { routerCapabilities } from './media/capabilities'
import { Consumer } from './media/consumer'
import type { MediaPort } from './media/media-port'
import { Producer } from './media/producer'
import { keyFrameRequest } from './media/rtcp'
import type { Transport } from './media/transport'
import { describePeer, type Peer, type Room } from './room'

/**
 * Mapped over the method names, so a method added to SfuMethod fails to compile until it has a
 * handler with matching data and reply.
 */
type Handlers = { [Method in SfuMethod]: (data: SfuData<Method>) => SfuReply<Method> }

/**
 * Throws for an unknown id. Inside a handler, answer() turns that into a rejected request, so
 * handlers need no checks of their own.
 */
function find<Value>(values: Map<string, Value>, id: string): Value {
  const value = values.get(id)
  if (!value) throw new Error(`"${id}" is not known`)
  return value
}

/** A client on its signalling socket, with its transports. */
export class SocketPeer implements Peer {
  profile: Peer['profile'] = { displayName: '' }
  readonly producers = new Map<string, Producer>()
  readonly consumers = new Map<string, Consumer>()
  private readonly transports = new Map<string, Transport>()
  /**
   * Kept here as well as on the transports, so that one created after lose() starts with the same
   * share.
   */
  private loss = 0
  private readonly signalling: SignallingPeer
  /**
   * The transport that consumers are sent over. It stays unset until the client creates one with
   * the consuming flag, and until then consume() does nothing.
   */
  private receiving?: Transport
  /**
   * Counts up and is not reused, so each offer on this connection has its own mid: "0", then "1"
   * and so on.
   */
  private nextMid = 0

  constructor(
    readonly id: string,
    private readonly room: Room,
    private readonly socket: WebSocket,
    private readonly port: MediaPort,
  ) {
    this.signalling = new SignallingPeer(text => socket.send(text), {
      onRequest: request => this.answer(request),
      onNotification: () => {},
    })
    socket.on('message', data => this.signalling.receive((data as Buffer).toString()))
    // An 'error' event without a listener would be thrown by the emitter. A close follows an
    // error, so end() can run more than once and has to bear that.
    socket.on('error', () => this.end())
    socket.on('close', () => this.end())
  }

  notify(method: string, data: object): void {
    this.signalling.notify(method, data)
  }

  /** From now on so much of its media is lost on the way, in both directions. */
  lose(share: number): void {
    this.loss = share
    for (const transport of this.transports.values()) transport.loss = share
  }

  end(closeCode?: number): void {
    // A close code goes out with a closing handshake, so that the client can read it. Without one
    // the connection is cut at once.
    if (closeCode) this.socket.close(closeCode)
    else this.socket.terminate()
    // During a closing handshake messages may still arrive, and a peer that has ended must not
    // answer them.
    this.socket.removeAllListeners('message')
    this.signalling.close()
    this.room.remove(this)
    // dropConsumer deletes from the map being walked. A Map allows removing the current entry
    // during iteration.
    for (const consumer of this.consumers.values()) this.dropConsumer(consumer)
    for (const transport of this.transports.values()) transport.close()
  }

  onProducerChange(producer: Producer, change: 'Closed' | 'Paused' | 'Resumed'): void {
    const consumer = this.consumerOf(producer)
    if (!consumer) return
    // A pause and a resume both restart the consumer; only a close removes it. The client is told
    // in all three cases, under the name built from the change.
    if (change === 'Closed') this.dropConsumer(consumer)
    else consumer.restart()
    this.notify(`consumer${change}`, { consumerId: consumer.id })
  }

  private answer({ method, data, accept, reject }: IncomingRequest): void {
    try {
      // Only the table's own keys count, so an inherited name such as "toString" is refused like
      // any unknown method.
      if (!Object.hasOwn(this.handlers, method)) throw new Error(`unknown method "${method}"`)
      accept(this.handlers[method as SfuMethod](data as never))
    } catch (error) {
      reject(500, (error as Error).message)
    }
  }

  private readonly handlers: Handlers = {
    getRouterRtpCapabilities: () => routerCapabilities,
    createWebRtcTransport: ({ consuming }) => {
      const transport = this.port.createTransport()
      transport.loss = this.loss
      this.transports.set(transport.id, transport)
      if (consuming) this.receiving = transport
      const { iceCandidates, dtlsParameters } = this.port
      return { id: transport.id, iceParameters: transport.iceParameters, iceCandidates, dtlsParameters }
    },
    connectWebRtcTransport: data => find(this.transports, data.transportId).connect(data.dtlsParameters),
    restartIce: ({ transportId }) => find(this.transports, transportId).restartIce(),
    join: ({ displayName, avatar }) => {
      if (this.isJoined) throw new Error('joined already')
      this.profile = { displayName, avatar }
      // The same user in a second client replaces the first.
      this.room.peers.get(this.id)?.end(finalCloseCode)
      // Taken before this peer is added, so the reply does not list the client itself.
      const peers = [...this.room.peers.values()].map(describePeer)
      this.room.add(this)
      return { peers }
    },
    produce: ({ transportId, kind, rtpParameters, appData }) => {
      if (!this.isJoined) throw new Error('not joined')
      const transport = find(this.transports, transportId)
      // The callback lets a key frame be requested from the sending client, over the same
      // transport that its media arrives on.
      const producer = new Producer(kind, appData ?? {}, ssrc => transport.sendRtcp(keyFrameRequest(ssrc)))
      transport.addProducer(producer, rtpParameters)
      this.room.addProducer(this, producer)
      return { id: producer.id }
    },
    closeProducer: ({ producerId }) => {
      const producer = find(this.producers, producerId)
      // The request names no transport, so the producer is removed from each of them.
      for (const transport of this.transports.values()) transport.removeProducer(producer)
      this.room.closeProducer(this, producer)
    },
    pauseProducer: ({ producerId }) => this.room.pauseProducer(find(this.producers, producerId), true),
    resumeProducer: ({ producerId }) => this.room.pauseProducer(find(this.producers, producerId), false),
    wantConsume: ({ peerId, producerId }) => {
      // It may have been closed since it was announced.
      const producer = this.room.peers.get(peerId)?.producers.get(producerId)
      // Not awaited, because consume() waits for the client to answer a request of its own. It
      // records the consumer before its first await, so a repeated wish for the same producer
      // finds it and is ignored.
      if (producer && !this.consumerOf(producer)) void this.consume(peerId, producer)
    },
    // An unknown consumer is ignored here, whereas the calls that use find() reject it.
    pauseConsumer: ({ consumerId }) => this.consumers.get(consumerId)?.setPaused(true),
    resumeConsumer: ({ consumerId }) => this.consumers.get(consumerId)?.setPaused(false),
    setConsumerPreferredLayers: ({ consumerId, spatialLayer }) => {
      find(this.consumers, consumerId).preferredLayer = spatialLayer
    },
    // Loopback has room for every stream, so priorities change nothing.
    setConsumerPriority: ({ consumerId }) => void find(this.consumers, consumerId),
    requestConsumerKeyFrame: ({ consumerId }) => find(this.consumers, consumerId).requestKeyFrame(),
    getTransportStats: ({ transportId }) => [{ connected: find(this.transports, transportId).isConnected }],
    getProducerStats: ({ producerId }) => [{ packetCount: find(this.producers, producerId).packets }],
    getConsumerStats: ({ consumerId }) => [{ packetCount: find(this.consumers, consumerId).packets }],
  }

  private get isJoined(): boolean {
    // Compares the object and not just the id: once a second client with this id has taken the
    // place in the room, the older one no longer counts as joined.
    return this.room.peers.get(this.id) === this
  }

  private consumerOf(producer: Producer): Consumer | undefined {
    return [...this.consumers.values()].find(consumer => consumer.producer === producer)
  }

  private async consume(peerId: string, producer: Producer): Promise<void> {
    // Without a receiving transport or a place in the room the wish is dropped silently, and the
    // client gets no offer.
    if (!this.receiving || !this.isJoined) return
    const consumer = new Consumer(producer, this.receiving)
    // The consumer is entered in three places: by id here, by ssrc on the transport and in the
    // producer's set. dropConsumer undoes the same three, so a change to one needs the other.
    this.consumers.set(consumer.id, consumer)
    this.receiving.consumers.set(consumer.ssrc, consumer)
    producer.consumers.add(consumer)
    const { id: producerId, kind, appData, paused } = producer
    // Streams with one name are played in step; a share has its own pace.
    const cname = appData.share ? `${peerId}-share` : peerId
    const offer: NewConsumer = {
      ...{ id: consumer.id, peerId, producerId, kind, appData, producerPaused: paused },
      type: producer.layers.length > 1 ? 'simulcast' : 'simple',
      rtpParameters: consumer.rtpParameters(String(this.nextMid++), cname),
    }
    try {
      // The producer may close during this wait, and onProducerChange then drops the consumer.
      // That is why its presence is checked again before it is accepted.
      await this.signalling.request('newConsumer', offer)
      // The client ignored any news of it while it was still setting it up.
      if (this.consumers.has(consumer.id)) consumer.accept()
      else this.notify('consumerClosed', { consumerId: consumer.id })
    } catch {
      // A failed or refused offer must not leave a consumer behind, or consumerOf would block
      // another try for this producer.
      this.dropConsumer(consumer)
    }
  }

  private dropConsumer(consumer: Consumer): void {
    this.consumers.delete(consumer.id)
    this.receiving?.consumers.delete(consumer.ssrc)
    consumer.producer.consumers.delete(consumer)
  }
}
