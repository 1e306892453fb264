/*
 * Tests the signalling of the video server over real WebSockets against a running service. One
 * helper opens a socket and watches for its close code, the other also joins the room and records
 * what the peer hears. The tests cover refused tokens and the messages a second peer gets while a
 * producer lives and its owner is replaced.
 */
import { once } from 'node:events'
import { deployment } from '@/shared/deployment'
import { signMeetingToken } from '@/shared/meeting-token'
import { sfuPath } from '@/shared/sfu-messages'
import { SignallingPeer } from '@/shared/signalling-peer'
import { expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { running, useService } from '../../test-service'

useService()

function connect(peerId: string, token = running.service.sfu.token('room', peerId)) {
  const query = new URLSearchParams({ roomId: 'room', peerId, token })
  const socket = new WebSocket(
    `ws://127.0.0.1:${running.port}/_host/${deployment.sfu.host}${sfuPath}?${query}`,
  )
  // Listens for the close from the start, so that an early refusal is not missed.
  return { socket, closeCode: once(socket, 'close').then(([code]) => code as number) }
}

async function join(peerId: string) {
  const { socket, closeCode } = connect(peerId)
  // Requests and notifications share one list, which keeps their relative order.
  const heard: string[] = []
  const peer = new SignallingPeer(text => socket.send(text), {
    onRequest: ({ method, accept }) => (heard.push(method), accept()),
    onNotification: method => heard.push(method),
  })
  socket.on('message', data => peer.receive((data as Buffer).toString()))
  await once(socket, 'open')
  const transport = (await peer.request('createWebRtcTransport', { consuming: true })) as { id: string }
  await peer.request('join', { displayName: peerId })
  return { peer, heard, closeCode, transportId: transport.id }
}

const day = 86_400_000

// Each token is wrong in one respect, while the query always asks for mia in "room".
it.for([
  { name: 'another key', token: () => signMeetingToken('guessed', 'room', 'mia') },
  { name: 'another room', token: (key: string) => signMeetingToken(key, 'other', 'mia') },
  { name: 'another peer', token: (key: string) => signMeetingToken(key, 'room', 'leo') },
  { name: 'yesterday', token: (key: string) => signMeetingToken(key, 'room', 'mia', Date.now() - day) },
  { name: 'nothing', token: () => '' },
])('refuses a token for $name', async ({ token }) => {
  expect(await connect('mia', token(running.service.sfu.key)).closeCode).toBe(4000)
})

it('tells the room of a producer’s life, and replaces a peer who joins a second time', async () => {
  const leo = await join('leo')
  const mia = await join('mia')
  const offer = { transportId: mia.transportId, kind: 'audio', rtpParameters: {} }
  const { id: producerId } = (await mia.peer.request('produce', offer)) as { id: string }
  await leo.peer.request('wantConsume', { peerId: 'mia', producerId })
  // Asking again must not create a second consumer: `newConsumer` is expected once below.
  await leo.peer.request('wantConsume', { peerId: 'mia', producerId })
  // Leo only receives this producer, so he may not close it.
  await expect(leo.peer.request('closeProducer', { producerId })).rejects.toThrow('not known')
  await mia.peer.request('pauseProducer', { producerId })

  // The same peer id joins again, which ends the first socket with the final code.
  await join('mia')
  expect(await mia.closeCode).toBe(4000)
  // Polls because the messages arrive on another socket at their own pace. The old producer closes
  // before its peer does, and the new mia is announced last.
  await expect
    .poll(() => leo.heard.join())
    .toBe('newPeer,newProducer,newConsumer,consumerPaused,consumerClosed,peerClosed,newPeer')
})
