/*
 * Checks when the channel opens a new socket and which events it reports, using a fake WebSocket
 * and a fake clock. Each fake socket notes its creation time and joins `sockets`, so a test can
 * act as the server on the newest one and read the waits from the time differences.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { SignallingChannel } from './signalling-channel'

let sockets: FakeSocket[]

class FakeSocket {
  readonly createdAt = Date.now()
  onopen?: () => void
  onclose?: (event: { code: number }) => void
  constructor() {
    sockets.push(this)
  }
  send(): void {}
  close(): void {}
}

function openChannel() {
  const events: string[] = []
  const channel = new SignallingChannel('wss://sfu.example/', {
    onOpen: () => events.push('open'),
    onDisconnected: () => events.push('disconnected'),
    onClose: () => events.push('close'),
    onFailed() {},
    onRequest() {},
    onNotification() {},
  })
  return { channel, events }
}

/**
 * Running the pending timers moves the clock on to the next attempt, if one is due, so its socket
 * exists before the following drop.
 */
function drop(code = 1006): void {
  sockets.at(-1)!.onclose?.({ code })
  vi.runOnlyPendingTimers()
}

beforeEach(() => {
  sockets = []
  vi.useFakeTimers({ now: 0 })
  vi.stubGlobal('WebSocket', FakeSocket)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('reopens a dropped channel at once, with ten new retries that wait longer and longer', () => {
  const { events } = openChannel()
  drop()
  sockets.at(-1)!.onopen!()
  // The first drop ends the open channel, the next ten use up the retries, and the twelfth closes
  // the channel.
  for (let attempt = 0; attempt < 12; attempt++) drop()
  const waits = sockets
    .slice(1)
    .map((socket, before) => (socket.createdAt - sockets[before]!.createdAt) / 1000)
  expect(waits).toEqual([1, 0, 1, 2, 4, 8, 8, 8, 8, 8, 8, 8])
  expect(events).toEqual(['open', 'disconnected', 'close'])
})

it('fails a request that gets no answer, and one whose channel the server ends for good', async () => {
  const { channel, events } = openChannel()
  sockets[0]!.onopen!()
  const unanswered = channel.request('getRouterRtpCapabilities', {})
  const interrupted = channel.request('getRouterRtpCapabilities', {})
  // Both requests start at the same fake time, but only the first may have timed out by now. The
  // second must still be waiting, so that the drop is what rejects it.
  vi.advanceTimersByTime(22_500)
  drop(4000)
  await expect(unanswered).rejects.toThrow('timed out')
  await expect(interrupted).rejects.toThrow('closed')
  expect(sockets).toHaveLength(1)
  expect(events).toEqual(['open', 'close'])
})
