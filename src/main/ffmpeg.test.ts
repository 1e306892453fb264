import { once } from 'node:events'
import { createServer, type AddressInfo } from 'node:net'
import { expect, it, onTestFinished, vi } from 'vitest'
import { encodeAmf } from '../../service/rtmp/amf'
import { RtmpReceiver } from '../../service/rtmp/receiver'
import { startPush } from './ffmpeg'

vi.mock('@/shell', () => ({ app: { isPackaged: false } }))

// The receiver refuses the push, which is how it ends.
vi.spyOn(console, 'error').mockImplementation(() => {})

it.each(['live', 'live/instance'])('names the application "%s" and its stream to the receiver', async name => {
  const receiver = new RtmpReceiver()
  const received: Buffer[] = []
  const server = createServer(socket => {
    socket.on('data', bytes => received.push(bytes))
    void receiver.accept(socket)
  }).listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await once(server, 'listening')

  const publish = vi.fn()
  const stream = receiver.open('lesson', publish).replace('/live/', '')
  const { port } = server.address() as AddressInfo
  const input = '-v error -f lavfi -i sine -c:a aac -f flv'.split(' ')
  await startPush(input, `rtmp://127.0.0.1:${port}/${name}/${stream}`).ended
  expect(publish).toHaveBeenCalled()
  expect(Buffer.concat(received).includes(Buffer.concat([Buffer.from('app'), encodeAmf(name)]))).toBe(true)
})
