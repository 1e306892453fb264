// Runs in a browser: the least that a page must do to play the cameras of an SFU room in a grid.
import { Device } from 'mediasoup-client'
import type { NewConsumer, SfuData, SfuMethod, SfuReply } from '@/shared/sfu-messages'
import { SignallingPeer } from '@/shared/signalling-peer'

/** Plays the last nine members in tiles of this size. */
export async function playRoom(url: string, { width, height }: { width: number; height: number }) {
  // Three rows and three columns hold the nine tiles. Tiles of 320 by 180 make a grid of 960 by
  // 540.
  document.body.style.cssText = `display: grid; grid: repeat(3, ${height}px) / repeat(3, ${width}px)`
  const socket = new WebSocket(url)
  const peer = new SignallingPeer(text => socket.send(text), {
    onRequest: ({ data, accept }) => void play(data as NewConsumer).then(accept),
    onNotification() {},
  })
  const request = <Method extends SfuMethod>(method: Method, data: SfuData<Method>) =>
    peer.request(method, data) as Promise<SfuReply<Method>>
  socket.onmessage = ({ data }) => peer.receive(String(data))
  // A WebSocket throws when something is sent before it is open, so no request may come before
  // this line.
  await new Promise(resolve => (socket.onopen = resolve))

  const device = new Device()
  // The device has to know the router's capabilities before it can create a transport or tell
  // `join` its own.
  await device.load({ routerRtpCapabilities: await request('getRouterRtpCapabilities', {}) })
  const transport = device.createRecvTransport(
    await request('createWebRtcTransport', { forceTcp: false, producing: false, consuming: true }),
  )
  // The transport raises this when it first needs its connection, and consuming waits until `done`
  // or `fail` is called.
  transport.on('connect', ({ dtlsParameters }, done, fail) => {
    request('connectWebRtcTransport', { transportId: transport.id, dtlsParameters }).then(done, fail)
  })

  // The offer is accepted only when this has finished, so the track is already in a video element
  // by then.
  async function play(offer: NewConsumer): Promise<void> {
    const { track } = await transport.consume(offer)
    const video = document.body.appendChild(document.createElement('video'))
    video.style.cssText = 'width: 100%; height: 100%; min-height: 0; object-fit: cover'
    // Browsers may refuse to start a video by itself unless it is muted.
    Object.assign(video, { autoplay: true, muted: true, srcObject: new MediaStream([track]) })
  }

  const { peers } = await request('join', {
    displayName: 'Bare page',
    device: { flag: 'chrome', name: 'Chrome', version: '' },
    rtpCapabilities: device.rtpCapabilities,
  })
  // Makes one entry for each video producer. A member without producers adds none.
  const cameras = peers.flatMap(({ id: peerId, producers = [] }) =>
    producers.filter(({ kind }) => kind === 'video').map(({ id: producerId }) => ({ peerId, producerId })),
  )
  // Asks for one camera at a time. With fewer than nine, `slice(-9)` takes them all.
  for (const camera of cameras.slice(-9)) await request('wantConsume', camera)
}
