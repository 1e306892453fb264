/*
 * Has real ffmpeg processes push to the service's own RTMP receiver on a local port. One test
 * looks at the raw bytes for the application's name, the other at the time stamps that come
 * through a slowed line after `stop`. An ffmpeg with AAC and FLV must be installed.
 */
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type AddressInfo } from 'node:net'
import { expect, it, onTestFinished, vi } from 'vitest'
import { encodeAmf } from '../../service/rtmp/amf'
import { RtmpReceiver, type Channel } from '../../service/rtmp/receiver'
import { startLine } from '../../test/support/slow-line'
import { startPush } from './ffmpeg'

// Unpackaged, the client takes ffmpeg from LUMORA_FFMPEG or the search path.
vi.mock('@/shell', () => ({ app: { isPackaged: false } }))

// The receiver refuses the push, which is how it ends.
vi.spyOn(console, 'error').mockImplementation(() => {})

/** Returns the port, the name of its only stream, and the bytes that arrive. */
async function startReceiver(channel: Channel) {
  const receiver = new RtmpReceiver()
  const received: Buffer[] = []
  const server = createServer(socket => {
    socket.on('data', bytes => received.push(bytes))
    void receiver.accept(socket)
  }).listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await once(server, 'listening')
  const stream = receiver.open('lesson', channel).replace('/live/', '')
  return { port: (server.address() as AddressInfo).port, stream, received }
}

it.each(['live', 'live/instance'])(
  'names the application "%s" and its stream to the receiver',
  async name => {
    // It returns no sink. The sine has no end of its own, so without the refusal `ended` would
    // stay pending.
    const publish = vi.fn()
    const { port, stream, received } = await startReceiver(publish)
    const input = '-v error -f lavfi -i sine -c:a aac -f flv'.split(' ')
    await startPush(input, `rtmp://127.0.0.1:${port}/${name}/${stream}`).ended
    expect(publish).toHaveBeenCalled()
    // The chunks are joined first, since a name may be split between two of them.
    expect(Buffer.concat(received).includes(Buffer.concat([Buffer.from('app'), encodeAmf(name)]))).toBe(true)
  },
)

it('hands over what has been written before it stops, for as long as the network takes it', async () => {
  let time = 0
  const sink = { write: (tag: { time: number }) => void (time = tag.time), end() {} }
  const { port, stream } = await startReceiver(() => sink)
  const line = await startLine(port, 100_000)
  onTestFinished(line.close)
  const input = '-f s16le -ar 44100 -i pipe:0 -c:a aac -b:a 128k -send_buffer_size 20000 -f flv'.split(' ')
  const onProgress = vi.fn()
  const push = startPush(input, `rtmp://127.0.0.1:${line.port}/live/${stream}`, { onProgress })
  // 40 seconds of noise
  push.write(randomBytes(40 * 88_200))
  // Stopping before the stream is accepted could count the time of connecting as a standstill, for
  // which `stop` kills the process.
  await expect.poll(() => onProgress).toHaveBeenCalled()
  expect(await push.stop()).toBe('stopped')
  // A killed push also ends as "stopped", so only the time shows that the sound arrived: 88,200
  // bytes are one second of 16-bit mono at 44,100 Hz, and all but the last of the 40 seconds must
  // be there.
  await expect.poll(() => time).toBeGreaterThan(39_000)
})
