import { randomBytes } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { readMeetingToken, signMeetingToken } from '@/shared/meeting-token'
import { finalCloseCode } from '@/shared/sfu-messages'
import { WebSocketServer } from 'ws'
import { addressOf } from '../../core/address'
import type { Certificate } from '../../core/certificate'
import { MediaPort } from './media/media-port'
import { Room } from './room'
import { SocketPeer } from './socket-peer'

/** The meeting's video server, for both providers. A room's id is its lesson's. */
export class Sfu {
  /** Signs the tokens. It is new at every start; the launcher hands it to the client's main process. */
  readonly key = randomBytes(32).toString('base64url')
  readonly rooms = new Map<string, Room>()
  /** Sockets that were asked for since the last reset, refused ones included. */
  connections = 0
  private readonly server = new WebSocketServer({ noServer: true, maxPayload: 1 << 20 })
  private port?: Promise<MediaPort>

  constructor(private readonly certificate: Certificate) {}

  token(roomId: string | number, peerId: string | number): string {
    return signMeetingToken(this.key, String(roomId), String(peerId))
  }

  room(id: string): Room {
    if (!this.rooms.has(id)) this.rooms.set(id, new Room())
    return this.rooms.get(id)!
  }

  async accept(request: IncomingMessage, connection: Duplex, head: Buffer): Promise<void> {
    this.connections++
    const { query } = addressOf(request)
    const claims = readMeetingToken(this.key, query.get('token') ?? '')
    if (!claims || claims.roomId !== query.get('roomId') || claims.peerId !== query.get('peerId')) {
      return this.server.handleUpgrade(request, connection, head, socket => {
        socket.on('error', () => socket.terminate()).close(finalCloseCode, 'invalid token')
      })
    }
    const port = await (this.port ??= MediaPort.open(this.certificate))
    this.server.handleUpgrade(request, connection, head, socket => {
      new SocketPeer(claims.peerId, this.room(claims.roomId), socket, port)
    })
  }

  /** Ends every meeting. */
  clear(): void {
    for (const room of this.rooms.values()) for (const peer of room.peers.values()) peer.end(finalCloseCode)
    for (const socket of this.server.clients) socket.close(finalCloseCode)
    this.rooms.clear()
    this.connections = 0
  }

  async close(): Promise<void> {
    this.clear()
    ;(await this.port)?.close()
  }
}
