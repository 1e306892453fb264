/*
 * Tests the service as a whole, mostly from outside: by raw connections, HTTP calls and lesson
 * sockets. The cases share one running service, while the port test starts its own in a separate
 * data folder. The last case resets the shared service and checks that nothing of the old state
 * reaches the new one.
 */
import { expect, it } from 'vitest'
import { once } from 'node:events'
import { connect } from 'node:net'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { mergeFields } from './core/area'
import { Ops } from './core/ops'
import { Router } from './core/router'
import { schedule } from './core/state'
import { startService } from './service'
import { data, guest, inLesson, running, signedIn, useService } from './test-service'

useService()

it('survives what no browser would send', async () => {
  const { port } = new URL(running.address)
  for (const [host, path] of [
    ['a b', '/'],
    ['www.lumora.example', '/_host/x'],
    ['files.lumora.example', '/%zz'],
  ]) {
    // Written by hand on a plain socket, since an HTTP client would refuse or tidy up such a host
    // or path.
    const socket = connect(Number(port), '127.0.0.1')
    socket.write(`GET ${path} HTTP/1.1\r\nHost: ${host}\r\nConnection: close\r\n\r\n`)
    // Without `resume` the reply stays unread and the socket does not come to its close.
    await new Promise(resolve => socket.on('close', resolve).resume())
  }
  expect((await guest().get('/api/v3/user/login/pre-info')).code).toBe(0)
})

it.for([
  { person: '陈志远', msg: '文件夹不存在' },
  { person: 'Emma Clarke', msg: 'The folder does not exist.' },
])('tells $person in the right language why it refuses', async ({ person, msg }) => {
  const move = { op: 'move', cid: 1, target_directory_id: -1 }
  const caller = await signedIn(person)
  expect(await caller.post('/api/cop/change_directory', move)).toMatchObject({ success: false, msg })
})

it('keeps its port from start to start, also after a start that found it taken', async () => {
  const options = { port: 0, data: join(data, 'another') }
  const first = await startService(options)
  const second = await startService(options)
  expect(second.port).not.toBe(first.port)
  await Promise.all([first.close(), second.close()])
  // Both ports are free again. Getting the first one shows that the second start did not replace
  // the remembered port.
  const third = await startService(options)
  await third.close()
  expect(third.port).toBe(first.port)
})

it('refuses a path, an op or a field that is registered twice', () => {
  const routes = new Router()
  routes.open('GET', '/papers/{id}', () => {})
  routes.open('POST', '/papers/{id}', () => {})
  // The name of a parameter does not tell two paths apart, nor does the need to sign in; the
  // method does.
  expect(() => routes.signedIn('GET', '/papers/{paper}', () => {})).toThrow('twice')
  const ops = new Ops()
  ops.presenter('slidenav', () => {})
  expect(() => ops.relayFrom('teacher', 'slidenav')).toThrow('twice')
  expect(() => mergeFields([{ danmu: true }, undefined, { danmu: false }])).toThrow('danmu')
})

it("ends sockets, held requests and timers at a reset, and forgets the areas' state", async () => {
  const chen = await inLesson('陈志远', 'addin')
  chen.line.send({ op: 'turnondanmu' })
  const mia = await inLesson('王梓涵', 'student')
  // Makes sure that the switch was on, or finding it off after the reset would prove nothing.
  expect(mia.welcome).toMatchObject({ danmu: true })
  const { token } = (await guest().get<{ token: string }>('/api/v3/user/login/pre-info')).data
  // Not awaited here: the reply comes only with the reset.
  const held = guest().post('/api/v3/user/login', { token })
  let fired = false
  schedule(running.service.worldOf(0)!.discarded, 20, () => (fired = true))

  running.service.reset()
  await once(mia.line.socket, 'close')
  expect(await held).toMatchObject({ code: 50001 })
  const again = await inLesson('王梓涵', 'student')
  expect(again.welcome).toMatchObject({ danmu: false, addinversion: 0 })
  // Longer than the timer's 20 ms, so it would have fired by now.
  await setTimeout(30)
  expect(fired).toBe(false)
})
