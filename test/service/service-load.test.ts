/*
 * Starts the built service as a child process on a fresh data folder and checks 500 clients into
 * one lesson in batches. One more connection then sends 50 numbered messages a second for three
 * seconds. Each student's callback updates its own slot in a shared array, which the test polls
 * until all slots have reached the last number, and only then asks the service for its memory use.
 * Sockets, process and folder are released in the finally block, whatever the outcome.
 */
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { Caller } from '../../service/caller'

const clients = 500
const perSecond = 50
const seconds = 3

it(`gives ${clients} people in one lesson ${perSecond} messages a second each, in order`, async () => {
  const data = mkdtempSync(join(tmpdir(), 'lumora-load-'))
  const service = spawn(process.execPath, ['out/service/main.js', `--data=${data}`], {
    stdio: ['pipe', 'pipe', 'inherit'],
  })
  const sockets: WebSocket[] = []
  try {
    const ready = await new Promise<{ address: string; port: number }>(resolve => {
      service.stdout.once('data', line => resolve(JSON.parse(String(line).replace(/^ready /, ''))))
    })
    const teacher = new Caller(ready.address)
    const { people } = (await teacher.get('/phone/calls/people')) as unknown as { people: { id: number }[] }

    /** Somebody checks in and says hello: encrypted and on a separate connection, as the client does. */
    const connect = async (personId: number, role: string, listen: (to: number) => void) => {
      const caller = new Caller(ready.address)
      const signedIn = await caller.post('/phone/calls/sign-in', { personId })
      caller.cookie = `sid=${signedIn['session'] as string}`
      const { data: entered } = await caller.post('/api/v3/lesson/checkin', {
        inviteCode: 'WL7A2',
        joinIfNotIn: true,
      })
      const socket = new WebSocket(`wss://127.0.0.1:${ready.port}/wsapp/`, { rejectUnauthorized: false })
      sockets.push(socket)
      // This listener is attached before the socket opens and before the greeting goes out, so the
      // reply cannot slip past it.
      const welcome = new Promise<void>(resolve => {
        socket.on('message', text => {
          const message = JSON.parse((text as Buffer).toString()) as { op: string; to: number }
          if (message.op === 'hello') resolve()
          if (message.op === 'videocontrol') listen(message.to)
        })
      })
      await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
      const { lessonId: lessonid, identityId: userid, lessonToken: auth } = entered
      socket.send(JSON.stringify({ op: 'hello', lessonid, userid, auth, role, version: 5 }))
      await welcome
      return socket
    }

    /** How many messages each has got; NaN once one came out of order. */
    const got = Array<number>(clients).fill(0)
    const students = people.slice(-80)
    // Batches of 50 connect one after another, so at most 50 sign-ins are under way at a time.
    for (let n = 0; n < clients; n += 50) {
      const some = Array.from({ length: 50 }, (_none, k) =>
        connect(students[(n + k) % students.length]!.id, 'student', to => {
          // With 4 stored, a 5 is kept, but a 7 or a second 4 stores NaN. NaN + 1 equals nothing,
          // so the slot stays NaN and the poll at the end cannot succeed.
          got[n + k] = to === got[n + k]! + 1 ? to : NaN
        }),
      )
      await Promise.all(some)
    }
    const presenter = await connect(people[1]!.id, 'addin', () => {})

    const total = perSecond * seconds
    const started = Date.now()
    for (let to = 1; to <= total; to++) {
      presenter.send(JSON.stringify({ op: 'videocontrol', to, title: '第七讲 动量守恒'.repeat(10) }))
      // The wait is reckoned from the start and not from the last message: number 10 is followed
      // by a wait until 200 ms after the start. A late timer therefore shortens the next wait and
      // does not lower the rate.
      await new Promise(resolve => setTimeout(resolve, started + (to * 1000) / perSecond - Date.now()))
    }
    await expect.poll(() => got.every(count => count === total)).toBe(true)
    const { megabytes } = (await teacher.get('/_control/state')) as unknown as { megabytes: number }
    console.log(`service: ${megabytes} MB`)
    expect(megabytes).toBeLessThan(300)
  } finally {
    for (const socket of sockets) socket.terminate()
    service.kill()
    rmSync(data, { recursive: true, force: true })
  }
})
