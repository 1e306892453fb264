/*
 * Moves the media traffic of all transports through one UDP socket on the loopback address. A
 * connectivity check finds its transport by username, and once its signature holds, the sender's
 * address is stored as a path; other packets are routed by that address and dropped without one.
 * Ports are made with `open`, since the private constructor needs a bound socket and the loaded
 * DTLS class. A transport belongs to the port from `createTransport` until `remove`.
 */
import { X509Certificate } from 'node:crypto'
import { createSocket, type RemoteInfo, type Socket } from 'node:dgram'
import { once } from 'node:events'
import type { DtlsParameters, IceCandidate } from 'mediasoup-client/types'
import type { DtlsServer } from 'werift'
import type { Certificate } from '../../../core/certificate'
import { bindingResponse, readBindingRequest } from './stun'
import { Transport } from './transport'

const loopback = '127.0.0.1'
const aes128Gcm = 7
const ecdsaWithSha256 = { hash: 4, signature: 3 } as const

/** The one UDP port that all transports share, as an ICE-lite server. It serves this machine only. */
export class MediaPort {
  private readonly transports = new Set<Transport>()
  /** By the address of a path whose connectivity check passed. */
  private readonly paths = new Map<string, Transport>()

  static async open(certificate: Certificate): Promise<MediaPort> {
    // Loading takes half a second, which a service without meetings need not spend.
    const { DtlsServer } = await import('werift')
    // The buffer of 4 MiB holds bursts that arrive while the event loop is busy.
    const socket = createSocket({ type: 'udp4', recvBufferSize: 4 << 20 })
    await once(socket.bind(0, loopback), 'listening')
    // `unref` lets the process exit while the socket is still open.
    return new MediaPort(socket.unref(), certificate, DtlsServer)
  }

  private constructor(
    private readonly socket: Socket,
    private readonly certificate: Certificate,
    private readonly Dtls: typeof DtlsServer,
  ) {
    socket.on('error', error => console.error('The media port failed:', error))
    socket.on('message', (data, from) => {
      try {
        // STUN messages begin with a byte from 0 to 3, DTLS and RTP with higher ones, so the first
        // byte tells them apart on the shared port.
        if (data[0]! < 4) this.answerCheck(data, from)
        else {
          const transport = this.paths.get(`${from.address}:${from.port}`)
          // `loss` is the share of packets to drop. `Math.random()` is at least 0 and below 1, so
          // a loss of 0 lets each packet pass and a loss of 1 none.
          if (transport && Math.random() >= transport.loss) transport.receive(data)
        }
      } catch {
        // A malformed or forged packet is dropped.
      }
    })
  }

  get iceCandidates(): IceCandidate[] {
    const { port } = this.socket.address()
    const address = { address: loopback, ip: loopback, port }
    return [{ foundation: 'udp', priority: 1076302079, protocol: 'udp', type: 'host', ...address }]
  }

  get dtlsParameters(): DtlsParameters {
    // The client compares this with the certificate of the DTLS handshake, so it has to come from
    // the same certificate that `createDtlsServer` uses.
    const value = new X509Certificate(this.certificate.cert).fingerprint256
    return { role: 'auto', fingerprints: [{ algorithm: 'sha-256', value }] }
  }

  createTransport(): Transport {
    const transport = new Transport(this)
    this.transports.add(transport)
    return transport
  }

  createDtlsServer(send: (data: Buffer) => void): DtlsServer {
    return new this.Dtls({
      transport: {
        type: 'udp',
        address: this.socket.address(),
        closed: false,
        onData: () => {},
        send: async data => send(data),
        close: async () => {},
      },
      cert: this.certificate.cert,
      key: this.certificate.key,
      signatureHash: ecdsaWithSha256,
      srtpProfiles: [aes128Gcm],
      extendedMasterSecret: true,
      certificateRequest: true,
    })
  }

  remove(transport: Transport): void {
    this.transports.delete(transport)
    // Otherwise packets from its old addresses would still reach the removed transport. A Map
    // allows deleting while it is iterated.
    for (const [path, owner] of this.paths) if (owner === transport) this.paths.delete(path)
  }

  send(data: Buffer, { address, port }: RemoteInfo): void {
    this.socket.send(data, port, address)
  }

  close(): void {
    this.socket.close()
  }

  private answerCheck(message: Buffer, from: RemoteInfo): void {
    // A check from outside the loopback range is treated like an unreadable one and gets no
    // answer.
    const request = from.address.startsWith('127.') ? readBindingRequest(message) : undefined
    const transport = [...this.transports].find(
      each => each.iceParameters.usernameFragment === request?.username,
    )
    // The signature has to hold before the path is stored, because a username alone only picks the
    // transport. Checks are subject to `loss` too, so at 1 they get no answer.
    if (
      !transport ||
      Math.random() < transport.loss ||
      !request?.isSignedWith(transport.iceParameters.password)
    )
      return
    this.paths.set(`${from.address}:${from.port}`, transport)
    // The first path is taken at once, so that there is an address to send to; a path that the
    // client nominates later replaces it.
    if (request.nominates || !transport.remote) transport.remote = from
    this.send(bindingResponse(message, from, transport.iceParameters.password), from)
  }
}
