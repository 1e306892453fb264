/*
 * Runs the real pipe server and plays the add-in against it, over a socket whose path is made from
 * a new temporary folder. The shell and the main window are mocks, while the store, lumo and the
 * frames are real. Before each test comes a fresh lumo, then the subscription that fills
 * committed, and last the server, so that no commit is missed. connectAddin gives a test its
 * client, whose ask pairs a sent message with the next one received.
 */
import { encodeFrame, FrameReader, type PipeMessage } from '@/shared/addin-frames'
import { createMasterStore } from '@/store/master'
import { once } from 'node:events'
import { mkdtempSync, rmSync, statSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { AddinLink, createLumo, lumo, type Lumo } from '../lumo'
import { pipePath } from '../platform/pipe'
import { closeNamedPipeServer, initNamedPipeServer } from './router'

let userData = ''
// Vitest lifts this call above the imports, so userData may be read only inside getPath, which
// runs after beforeEach has set the folder.
vi.mock('@/shell', () => ({
  app: { getPath: () => userData, whenReady: async () => {} },
  session: {
    defaultSession: {
      cookies: {
        flushStore: async () => {},
        get: async () => [{ name: 'sid', domain: 'www.lumora.example', value: 's1' }],
      },
    },
  },
}))

const main = { show: vi.fn(), waitCloseApp: vi.fn(), clearWaitCloseApp: vi.fn() }
/** The ops that have reached the pages. */
let committed: string[]

async function connectAddin() {
  const socket = connect(pipePath(userData))
  const reader = new FrameReader()
  const received: PipeMessage[] = []
  socket.on('data', chunk => {
    reader.push(chunk)
    // A chunk can hold several frames or only part of one, so this takes out whole frames until
    // none is left.
    for (let frame = reader.next(); frame?.message; frame = reader.next()) received.push(frame.message)
  })
  await once(socket, 'connect')
  // One write carries all the messages, so the server can get them in a single chunk.
  const send = (...messages: object[]) =>
    socket.write(Buffer.concat(messages.map(one => encodeFrame(JSON.stringify(one)))))
  /** Sends and waits for the next message. */
  async function ask(message: object): Promise<PipeMessage | undefined> {
    const { length } = received
    send(message)
    // The listener that fills received was added first, so it has run when this wait ends. A chunk
    // without a whole frame leaves the length as it was, and the wait goes on.
    while (received.length === length) await once(socket, 'data')
    return received[length]
  }
  return { socket, received, send, ask }
}

// Windows has one pipe for the whole machine.
describe.skipIf(process.platform === 'win32')('the add-in router', () => {
  beforeEach(() => {
    vi.clearAllMocks()
    vi.spyOn(console, 'log').mockImplementation(() => {})
    userData = mkdtempSync(join(tmpdir(), 'router-'))
    createLumo({
      from: undefined,
      store: createMasterStore(),
      main: main as unknown as Lumo['main'],
      addinQueue: [],
    })
    lumo.isReady = true
    // The subscription keeps its own array, so a late commit in an earlier test's store can't land
    // in this test's list.
    const ops: string[] = (committed = [])
    lumo.store.subscribe(({ type, payload }) => type === 'setAddinMsg' && payload && ops.push(payload.op))
    initNamedPipeServer()
  })
  afterEach(() => {
    closeNamedPipeServer()
    rmSync(userData, { recursive: true })
  })

  it('listens in a folder that only this system user can enter', () => {
    expect(statSync(dirname(pipePath(userData))).mode & 0o777).toBe(0o700)
  })

  it('answers a hello with what it knows, and names the lesson only to its teacher', async () => {
    const { store } = lumo
    const { ask } = await connectAddin()
    const hello = { op: 'helloexe', presinfos: [{ Name: 'a', Path: 'C:\\a.pptx', OpenAt: 5 }] }
    expect(await ask(hello)).toEqual({ ...hello, role: 'exe', configindex: -1, indexesstr: '0|4|5|6' })

    store.dispatch('setUser', { id: 7, name: '林' } as never)
    store.dispatch('setAuth', 'bearer')
    store.dispatch('setHandle', 99)
    store.dispatch('setLesson', { lessonId: '12' })
    // The cookie in the user text is the one from the mocked session, joined as name=value.
    expect(await ask(hello)).toMatchObject({
      ...{ hwndmain: 99, hwndexe: 99, token: 'bearer', lessonid: '12' },
      user: '{"id":7,"name":"林","cookie":"sid=s1"}',
      lesson: '{"id":"12","token":"bearer","classroomId":""}',
    })
    // Both hellos named this file, yet it is listed once. The router calls the merge right after
    // sending the reply, so no polling is needed.
    expect(store.state.allPresentation.list).toEqual([{ name: 'a', path: 'C:\\a.pptx', openTime: 5 }])

    store.dispatch('setRole', 5)
    expect(await ask(hello)).not.toHaveProperty('lesson')
  })

  it('serves two add-ins, and takes a goodbye only from the last', async () => {
    const [first, second] = [await connectAddin(), await connectAddin()]
    expect(await second.ask({ op: 'xintiao', n: 1 })).toEqual({ op: 'xintiao', n: 1 })
    // The heartbeat's echo goes to both clients, but the first may read it later.
    await expect.poll(() => first.received).toEqual(second.received)

    first.send({ op: 'activated' }, { op: 'closeconnection' })
    first.socket.end()
    await once(first.socket, 'close')
    await second.ask({ op: 'xintiao' })
    expect([committed, lumo.addin, lumo.store.state.addinStatus]).toEqual([
      ['activated'],
      AddinLink.LINKED,
      1,
    ])

    second.send({ op: 'closeconnection' })
    await expect.poll(() => lumo.addin).toBe(AddinLink.CLOSING)
    // The router passes the goodbye on before it marks the link as closing, so the status is
    // already 0 here.
    expect([main.waitCloseApp.mock.calls.length, lumo.store.state.addinStatus]).toEqual([1, 0])

    await second.ask({ op: 'helloexe' })
    expect([main.clearWaitCloseApp.mock.calls.length, lumo.addin]).toEqual([1, AddinLink.LINKED])
    // The status follows the reply, because the router passes the hello on from a timer.
    await expect.poll(() => lumo.store.state.addinStatus).toBe(1)

    second.send({ op: 'beginslideshow' })
    await expect.poll(() => lumo.store.state.addinMsg?.op).toBe('beginslideshow')

    // The presentation program has crashed, so the client need not stay for it.
    second.socket.destroy()
    await expect.poll(() => lumo.store.state.addinStatus).toBe(0)
    expect([lumo.addin, lumo.signal?.send('{}')]).toEqual([AddinLink.CLOSING, false])
    // Once for the goodbye and once for the crash, which came while the link was LINKED again.
    expect(main.waitCloseApp).toHaveBeenCalledTimes(2)
    // The next lesson's page would begin the show again.
    expect(lumo.store.state.addinMsg).toBeNull()
  })

  it('holds messages back while the page loads, and queues those that must not be lost', async () => {
    lumo.isReady = false
    const forAI = vi.fn()
    lumo.signal?.on('ai-addin-msg', forAI)
    const { send, ask } = await connectAddin()
    send({ op: 'login' }, { op: 'onekeyrerun' }, { op: 'lumostarttime' })
    await ask({ op: 'helloexe' })
    // The hello has its reply although nothing is committed yet: only passing on waits, not
    // answering. The login has shown the main window at once.
    expect([committed, main.show.mock.calls.length]).toEqual([[], 1])

    // The router holds messages for 1500 ms, longer than the poll waits by default.
    await expect.poll(() => committed, { timeout: 10_000 }).toHaveLength(4)
    // The hello's timer starts only after its reply, so it comes last.
    expect(committed).toEqual(['login', 'onekeyrerun', 'lumostarttime', 'helloexe'])
    expect(lumo.addinMsgQueue.map(({ op }) => op)).toEqual(['login', 'lumostarttime', 'helloexe'])
    expect(forAI).toHaveBeenCalledExactlyOnceWith({ op: 'onekeyrerun' })
  })
})
