/*
 * Open control routes to inspect and disturb the media rooms. One lists the peers with what they
 * send and receive; others cut, kick, lose packets or shut producers for the real clients that
 * `chosenClients` picks. The member route works the other way round: it adds, changes or removes
 * simulated peers and leaves real clients alone.
 */
import { finalCloseCode } from '@/shared/sfu-messages'
import type { Call, Router } from '../../core/router'
import type { Peer } from './room'
import { SimulatedPeer } from './simulated-peer'
import { SocketPeer } from './socket-peer'
import { toneOf } from './test-clips'

/** The clients that the call means: all, or those of `lessonId` and `identityId`. */
function chosenClients({ service, text }: Call): Peer[] {
  const matches = (field: string, id: string) => ['', id].includes(text(field))
  // The result is an array of its own, so peers may leave their rooms while a route loops over it.
  return [...service.sfu.rooms]
    .flatMap(([id, room]) => (matches('lessonId', id) ? [...room.peers.values()] : []))
    .filter(peer => peer instanceof SocketPeer && matches('identityId', peer.id))
}

function describe(roomId: string, peer: Peer) {
  const consumers = peer instanceof SocketPeer ? [...peer.consumers.values()] : []
  // `share` wins over the kind, so whatever belongs to a screen share is listed as `screen`.
  const kindOf = ({ kind, appData }: { kind: string; appData: { share?: boolean } }) =>
    appData.share ? 'screen' : kind
  return {
    roomId,
    id: peer.id,
    name: peer.profile.displayName,
    tone: peer instanceof SimulatedPeer ? toneOf(peer.number) : undefined,
    sends: [...peer.producers.values()].map(kindOf).sort(),
    receives: consumers.map(({ producer, paused, packets }) => ({ kind: kindOf(producer), paused, packets })),
  }
}

export type PeerState = ReturnType<typeof describe>

export function sfuRoutes(routes: Router): void {
  routes.open('GET', '/_control/sfu', ({ service: { sfu } }) => ({
    connections: sfu.connections,
    peers: [...sfu.rooms].flatMap(([id, room]) => [...room.peers.values()].map(peer => describe(id, peer))),
  }))

  routes.open('GET', '/_control/sfu/key', ({ service }) => ({ key: service.sfu.key }))

  routes.open('POST', '/_control/sfu/cut', call => chosenClients(call).forEach(peer => peer.end()))

  // Differs from a cut only in the close code that is passed to `end`.
  routes.open('POST', '/_control/sfu/kick', call =>
    chosenClients(call).forEach(peer => peer.end(finalCloseCode)),
  )

  routes.open('POST', '/_control/sfu/lose', call => {
    for (const peer of chosenClients(call))
      if (peer instanceof SocketPeer) peer.lose(call.number('share') ?? 0)
  })

  routes.open('POST', '/_control/sfu/shut', call => {
    for (const peer of chosenClients(call)) {
      // The client is only notified; no producer is closed here. Screen shares are skipped, and
      // without a `kind` it is the audio that is meant.
      for (const { id, kind, appData } of peer.producers.values()) {
        if (kind === (call.text('kind') || 'audio') && !appData.share)
          peer.notify('shutProducer', { producerId: id })
      }
    }
  })

  // A real client with this identity is left untouched. With `leaves`, a simulated peer ends and
  // an unknown identity is ignored; otherwise the present peer is used again, or a new one takes
  // the next number of the room, from which `describe` derives its tone.
  routes.open('POST', '/_control/sfu/member', async ({ service, request, text, flag }) => {
    const room = service.sfu.room(text('lessonId'))
    const id = text('identityId')
    const present = room.peers.get(id)
    if (present instanceof SocketPeer) return
    if (flag('leaves')) return present?.end()
    const profile = { displayName: text('name'), avatar: text('avatar') }
    const peer =
      present instanceof SimulatedPeer ? present : new SimulatedPeer(id, profile, room, room.nextNumber++)
    // Only the kinds that were posted are switched: a call with just `audio` leaves the video as
    // it is.
    const given = (['audio', 'video'] as const).filter(kind => kind in request.fields)
    await Promise.all(given.map(kind => peer.switch(kind, flag(kind))))
  })
}
