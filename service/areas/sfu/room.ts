import type { PeerRecord, SfuNotifications } from '@/shared/sfu-messages'
import type { Producer } from './media/producer'

/** Somebody in a room: a client on its socket, or a simulated member. */
export interface Peer {
  readonly id: string
  readonly profile: { displayName: string; avatar?: string }
  readonly producers: Map<string, Producer>
  notify<Method extends keyof SfuNotifications>(method: Method, data: SfuNotifications[Method]): void
  /** Another peer's producer was closed, paused or resumed. */
  onProducerChange(producer: Producer, change: 'Closed' | 'Paused' | 'Resumed'): void
  /** Ends the peer's stay. Without a close code its socket is cut, so that a client comes back. */
  end(closeCode?: number): void
}

const speechCheckInterval = 300

export const describePeer = ({ id, profile, producers }: Peer): PeerRecord => ({
  id,
  ...profile,
  producers: [...producers.values()].map(({ id, kind }) => ({ id, kind })),
  // Clients ask for every producer themselves.
  autoPub: { autoPubAudio: false, autoPubVideo: false },
})

/** Who is in one meeting, and what they send. */
export class Room {
  readonly peers = new Map<string, Peer>()
  /** Numbers the simulated members. */
  nextNumber = 0
  private readonly speaking = new Set<string>()
  private timer?: NodeJS.Timeout

  add(peer: Peer): void {
    this.notifyOthers(peer, 'newPeer', describePeer(peer))
    this.peers.set(peer.id, peer)
    // After the reply to the join, which introduces the speakers.
    setImmediate(() => {
      for (const peerId of this.speaking) {
        peer.notify('activeSpeaker', { peerId, volume: volumeOf(this.peers.get(peerId)) })
      }
    })
    this.timer ??= setInterval(() => this.reportSpeech(), speechCheckInterval).unref()
  }

  remove(peer: Peer): void {
    if (this.peers.get(peer.id) !== peer) return
    for (const producer of peer.producers.values()) this.closeProducer(peer, producer)
    this.peers.delete(peer.id)
    this.speaking.delete(peer.id)
    this.notifyOthers(peer, 'peerClosed', { peerId: peer.id })
    if (this.peers.size > 0) return
    clearInterval(this.timer)
    this.timer = undefined
  }

  addProducer(peer: Peer, producer: Producer): void {
    peer.producers.set(producer.id, producer)
    this.notifyOthers(peer, 'newProducer', { peerId: peer.id, producerId: producer.id, kind: producer.kind })
  }

  closeProducer(owner: Peer, producer: Producer): void {
    owner.producers.delete(producer.id)
    for (const peer of this.peers.values()) peer.onProducerChange(producer, 'Closed')
  }

  pauseProducer(producer: Producer, paused: boolean): void {
    producer.paused = paused
    for (const peer of this.peers.values()) peer.onProducerChange(producer, paused ? 'Paused' : 'Resumed')
  }

  private reportSpeech(): void {
    for (const [peerId, speaker] of this.peers) {
      const volume = volumeOf(speaker)
      if (volume > 0 === this.speaking.has(peerId)) continue
      if (volume > 0) this.speaking.add(peerId)
      else this.speaking.delete(peerId)
      for (const peer of this.peers.values()) peer.notify('activeSpeaker', { peerId, volume })
    }
  }

  private notifyOthers(sender: Peer, ...notification: Parameters<Peer['notify']>): void {
    for (const peer of this.peers.values()) if (peer !== sender) peer.notify(...notification)
  }
}

const volumeOf = (peer?: Peer) =>
  Math.max(0, ...[...(peer?.producers.values() ?? [])].map(each => each.volume))
