import { mkdtempSync, rmSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { Caller } from './caller'
import { startService, type RunningService } from './service'

const data = mkdtempSync(join(tmpdir(), 'lumora-service-'))
const pellow = 'pellow.lumora.example'
let running: RunningService

beforeAll(async () => {
  running = await startService({ port: 0, data })
})
afterAll(async () => {
  await running.close()
  rmSync(data, { recursive: true })
})
beforeEach(() => running.service.reset())

const guest = (host?: string) => new Caller(running.address, host)
const control = (path: string, body?: object, host?: string) =>
  body ? guest(host).post(`/_control/${path}`, body) : guest(host).get(`/_control/${path}`)

/** Signs somebody in the short way, with a code that his phone confirms at once. */
async function signedIn(person: string, host?: string): Promise<Caller> {
  const caller = guest(host)
  const { token } = (await caller.get<{ token: string }>('/api/v3/user/login/pre-info')).data
  await control('confirm', { person, token }, host)
  expect(await caller.post('/api/v3/user/login', { token })).toMatchObject({ code: 0 })
  return caller
}

const whoAmI = async (caller: Caller) =>
  (await caller.get<{ name: string } | null>('/api/v3/user/basic-info')).data?.name

interface CheckIn {
  lessonId: string
  lessonToken: string
  identityId: number
  role: number
}
const checkIn = (caller: Caller, body: object) => caller.post<CheckIn>('/api/v3/lesson/checkin', body)

interface OnLesson {
  lessonId: string
  courseName: string
  classroomName: string
  role: number
  clone: boolean
  openTeacher: boolean
}
const onLesson = async (caller: Caller) =>
  (await caller.get<{ onLessonClassrooms: OnLesson[] }>('/api/v3/classroom/on-lesson')).data
    .onLessonClassrooms

describe('signing in', () => {
  it('holds the call until the phone has confirmed, then gives cookie and bearer', async () => {
    const desktop = guest()
    const { token, qrImage } = (
      await desktop.get<{ token: string; qrImage: string }>('/api/v3/user/login/pre-info')
    ).data
    expect((await fetch(qrImage)).headers.get('content-type')).toBe('image/png')

    const poll = desktop.post('/api/v3/user/login', { token })
    await control('scan', { token, person: '林晓燕' })
    const early = await Promise.race([poll, new Promise(resolve => setTimeout(resolve, 100, 'waits'))])
    expect(early).toBe('waits')
    await control('confirm', { token })
    expect(await poll).toMatchObject({ code: 0 })
    expect(await whoAmI(desktop)).toBe('林晓燕')
    expect(desktop.bearer).not.toBe('')
    expect(await guest().post('/api/v3/user/login', { token })).toMatchObject({ code: 50001 })
  })

  it('tells a wrong four-digit code from an expired one', async () => {
    const desktop = guest()
    const { token } = (await desktop.get<{ token: string }>('/api/v3/user/login/pre-info')).data
    const poll = desktop.post<{ token: string }>('/api/v3/user/login/wait-for-scan', { token })
    const { digits } = (await control('scan', { token, person: '林晓燕' })) as unknown as { digits: string }
    const digitsToken = (await poll).data.token
    const submit = (code: string) =>
      desktop.post('/api/v3/user/login/login-with-code', { token: digitsToken, code })

    expect((await submit(digits === '0000' ? '1111' : '0000')).status).toBe(403)
    expect(await submit(digits)).toMatchObject({ status: 200, code: 0 })
    expect(await whoAmI(desktop)).toBe('林晓燕')
    expect((await submit(digits)).status).toBe(400)
  })

  it('ends a held call when the code expires', async () => {
    const { token } = (await guest().get<{ token: string }>('/api/v3/user/login/pre-info')).data
    const poll = guest().post('/api/v3/user/login', { token })
    await control('expire', { token })
    expect(await poll).toMatchObject({ code: 50001 })
  })

  const solve = async () => {
    const { data } = await guest('captcha.lumora.example').post<{ ticket: string; randstr: string }>(
      '/solved',
    )
    return { ticket: data.ticket, rand: data.randstr }
  }
  const phone = { phoneNumber: '13800000001' }
  const password = { password: 'lumora2026' }
  const accounts = [
    { name: 'phone and password', body: { type: 1, ...phone, ...password }, status: 200 },
    { name: 'e-mail and password', body: { type: 2, email: 'lin@yunling.test', ...password }, status: 200 },
    { name: 'a wrong password', body: { type: 1, ...phone, password: 'guessed' }, status: 401 },
  ]
  for (const { name, body, status } of accounts) {
    it(`answers ${name} with status ${status}`, async () => {
      const caller = guest()
      const reply = await caller.post('/api/v3/user/login/app', { ...body, ...(await solve()) })
      expect(reply.status).toBe(status)
      expect(await whoAmI(caller)).toBe(status === 200 ? '林晓燕' : undefined)
    })
  }

  it('wants a fresh CAPTCHA for every password', async () => {
    const solved = await solve()
    const signIn = () => guest().post('/api/v3/user/login/app', { type: 1, ...phone, ...password, ...solved })
    expect([(await signIn()).code, (await signIn()).code]).toEqual([0, 50005])
  })

  it('sends a code by SMS, not twice in a minute, and takes only that one', async () => {
    const send = async () => guest().post('/api/v3/user/code/send', { ...phone, ...(await solve()) })
    expect(await send()).toMatchObject({ code: 0 })
    expect(await send()).toMatchObject({ code: 50025, data: { resultCode: 1 } })
    const { code } = (await control(`sms?phone=${phone.phoneNumber}`)) as unknown as { code: string }
    const signIn = (typed: string) =>
      guest().post('/api/v3/user/login/app', { type: 3, ...phone, code: typed })
    expect(await signIn('abcdef')).toMatchObject({ code: 50046 })
    expect(await signIn(code)).toMatchObject({ code: 0 })
  })

  it('signs out the cookie and the bearers that came from it', async () => {
    const lin = await signedIn('林晓燕')
    const { cookie, bearer } = lin
    await lin.post('/api/v3/user/logout')
    const thief = Object.assign(guest(), { cookie, bearer })
    expect(await thief.get('/api/v3/user/basic-info')).toMatchObject({ code: 50000 })
  })
})

describe('who calls, and in which lesson', () => {
  it('keeps teachers, lessons and editions apart', async () => {
    const [chen, emma, pellowChen] = await Promise.all([
      signedIn('陈志远'),
      signedIn('Emma Clarke'),
      signedIn('陈志远', pellow),
    ])
    const mine = async (caller: Caller) => (await onLesson(caller)).find(one => one.openTeacher)!
    const lessons = await Promise.all([chen, emma, pellowChen].map(mine))
    const entered = await Promise.all(
      [chen, emma, pellowChen].map((caller, n) =>
        checkIn(caller, { lessonId: lessons[n]!.lessonId, source: 10 }),
      ),
    )
    expect(entered.map(({ code }) => code)).toEqual([0, 0, 0])

    expect(await chen.post('/api/v3/lesson/end')).toMatchObject({ code: 0 })
    const left = await Promise.all([chen, emma, pellowChen].map(onLesson))
    expect(left.map((list, n) => list.some(one => one.lessonId === lessons[n]!.lessonId))).toEqual([
      false,
      true,
      true,
    ])
    const stranger = await checkIn(pellowChen, { lessonId: lessons[1]!.lessonId, source: 0 })
    expect(stranger.code).toBe(50003)
  })

  it('takes a stale bearer beside a valid cookie, but not for a lesson', async () => {
    const lin = await signedIn('林晓燕')
    lin.bearer = 'from-yesterday'
    expect(await whoAmI(lin)).toBe('林晓燕')
    expect(await lin.post('/api/v3/lesson/end')).toMatchObject({ code: 50003 })
  })

  it("doesn't let a student end the lesson", async () => {
    const lin = await signedIn('林晓燕')
    const attended = (await onLesson(lin)).find(({ role }) => role === 5)!
    await checkIn(lin, { lessonId: attended.lessonId, source: 42 })
    expect(await lin.post('/api/v3/lesson/end')).toMatchObject({ code: 50005 })
  })
})

describe('joining by code', () => {
  const cases = [
    { name: 'a running lesson', code: 'WL7A2', expected: 0 },
    { name: 'the same in small letters', code: 'wl7a2', expected: 0 },
    { name: "the classroom's own code", code: 'DXWL01', expected: 0 },
    { name: 'nothing at all', code: 'ZZZZZ', expected: 50023 },
    { name: 'a class that takes nobody', code: 'EWM66', expected: 50017 },
    { name: 'a full class', code: 'EWT55', expected: 50021 },
    { name: 'a class for people of the school', code: 'EWS88', expected: 50019 },
    { name: 'a lesson that is over', code: 'GS1D5', expected: 50004 },
    { name: 'a lesson that is over, as a member', person: '林晓燕', code: 'GS1D5', expected: 10042 },
  ]
  for (const { name, person = '许文静', code, expected } of cases) {
    it(`answers ${expected} to ${name}`, async () => {
      const caller = await signedIn(person)
      const reply = await checkIn(caller, { inviteCode: code, source: 43, joinIfNotIn: true })
      expect(reply.code).toBe(expected)
    })
  }

  it('says of a lesson of an older client what it is', async () => {
    const lin = await signedIn('林晓燕')
    const reply = await checkIn(lin, { inviteCode: 'GSX44', source: 43, joinIfNotIn: true })
    expect(reply.data).toMatchObject({ addin_v: 4.3, is_teacher: true })
  })
})

describe('opening a lesson', () => {
  const cases = [
    { name: 'in his class', person: '陈志远', room: 'DXWL01', expected: 0 },
    { name: 'in a class that is gone', person: '陈志远', room: undefined, expected: 50016 },
    { name: 'in a class that he has left', person: '周启航', room: 'DXWL01', expected: 50027 },
    { name: 'as a student', person: '王梓涵', room: 'DXWL01', expected: 50005 },
    { name: 'with a bad word', person: '陈志远', room: 'DXWL01', title: '代考速成', expected: 50094 },
    { name: 'in a large class, once too often', person: '林晓燕', room: 'XXGK01', expected: 50091 },
  ]
  for (const { name, person, room, title = '新课', expected } of cases) {
    it(`answers ${expected} to a lesson ${name}`, async () => {
      const { classrooms } = running.service.worldOf(0)!
      const classroomId = [...classrooms.values()].find(({ inviteCode }) => inviteCode === room)?.id ?? 1
      const reply = await (await signedIn(person)).post('/api/v3/lesson/add', { classroomId, title })
      expect(reply.code).toBe(expected)
    })
  }
})

describe('scheduled lessons', () => {
  interface Reservation {
    id: number
    classroomId: number
    title: string
    theUpcomingClassTime: number
    reservationLessonType: number
  }
  const coming = async (caller: Caller) =>
    (await caller.get<{ reservationList: Reservation[] }>('/api/v3/reservation/lesson/list')).data
      .reservationList

  it('come soonest first, three, twenty and thirty-one minutes from the start', async () => {
    const list = await coming(await signedIn('林晓燕'))
    const minutes = list.map(one => Math.round((one.theUpcomingClassTime - Date.now()) / 60_000))
    expect(minutes.slice(0, 3)).toEqual([3, 20, 31])
    expect(minutes).toEqual(minutes.toSorted((one, other) => one - other))
  })

  it('become a lesson, which the bearer then names', async () => {
    const lin = await signedIn('林晓燕')
    const [next] = await coming(lin)
    const { classroomId, title, id: reservationId } = next!
    const started = await lin.post('/api/v3/lesson/add', { classroomId, title, reservationId })
    const read = await lin.get('/api/v3/lesson/basic-info')
    expect(read.data).toMatchObject({ lessonId: started.data['lessonId'], title, reservationType: 1 })
    expect((await coming(lin)).map(({ id }) => id)).not.toContain(reservationId)
  })

  it('can be cancelled one by one or as a series', async () => {
    const lin = await signedIn('林晓燕')
    const series = (await coming(lin)).find(one => one.reservationLessonType === 1)!
    const cancel = (cancelAll: number) =>
      lin.post('/api/v3/reservation/lesson/cancel', { reservationId: series.id, cancelAll })
    const detail = async () =>
      (
        await lin.get<{ reservationDetail: Reservation }>(
          `/api/v3/reservation/lesson/detail?reservationId=${series.id}`,
        )
      ).data.reservationDetail.theUpcomingClassTime
    const status = async () =>
      (await lin.get(`/api/v3/reservation/lesson/reserve-lesson-status?reservationId=${series.id}`)).data[
        'status'
      ]
    await cancel(0)
    expect(await detail()).toBe(
      new Date(series.theUpcomingClassTime).setDate(new Date(series.theUpcomingClassTime).getDate() + 7),
    )
    expect(await status()).toBe(0)
    await cancel(1)
    expect(await status()).toBe(1)
  })
})

describe('the lesson socket', () => {
  async function inLesson(person: string, role: string, host?: string) {
    const caller = await signedIn(person, host)
    const { data } = await checkIn(caller, { inviteCode: 'WL7A2', source: 43, joinIfNotIn: true })
    const hello = { lessonid: data.lessonId, userid: data.identityId, auth: data.lessonToken, role }
    return { caller, hello, line: await caller.join(hello) }
  }

  it('relays within the lesson, to the others, in order, and ends with it', async () => {
    const chen = await inLesson('陈志远', 'addin')
    const mia = await inLesson('王梓涵', 'student')
    const elsewhere = await inLesson('王梓涵', 'student', pellow)
    await mia.line.next('hello')
    await elsewhere.line.next('hello')
    for (let to = 1; to <= 50; to++) {
      chen.line.send({ op: 'slidenav', lessonid: chen.hello.lessonid, to })
    }
    chen.line.send({ op: 'showfinished', lessonid: chen.hello.lessonid })
    await mia.line.next('showfinished')
    await chen.caller.post('/api/v3/lesson/end')
    await mia.line.next('lessonfinished')
    const seen = mia.line.messages.filter(({ op }) => op === 'slidenav').map(message => message['to'])
    expect(seen).toEqual(Array.from({ length: 50 }, (_none, n) => n + 1))
    const others = [...chen.line.messages, ...elsewhere.line.messages].map(({ op }) => op)
    expect(others).not.toContain('slidenav')
  })

  it('lets one client of a teacher speak: the one that checked in last, even when the other comes back', async () => {
    const office = await inLesson('陈志远', 'addin')
    await office.line.next('hello')
    const hall = await inLesson('陈志远', 'addin')
    expect(await office.line.next('deprive')).toMatchObject({ userid: hall.hello.userid })
    office.line.socket.terminate()
    const again = await office.caller.join(office.hello)
    await again.next('deprive')
    expect(hall.line.messages.map(({ op }) => op)).toEqual(['hello'])
  })

  it('names the presenter, and shows out whoever has not checked in', async () => {
    const chen = await inLesson('陈志远', 'addin')
    await chen.line.next('hello')
    const lin = await inLesson('林晓燕', 'student')
    lin.line.send({ op: 'detectlesson', lessonid: lin.hello.lessonid })
    expect(await lin.line.next('detectlesson')).toMatchObject({
      addinuid: chen.hello.userid,
      addinname: '陈志远',
    })

    const forged = await lin.caller.join({ ...lin.hello, userid: chen.hello.userid })
    const code = await new Promise(resolve => forged.socket.once('close', resolve))
    expect(code).toBe(1008)
  })
})

describe('object storage', () => {
  const upload = async (token: string, key: string, content: Uint8Array<ArrayBuffer>, type: string) => {
    const form = new FormData()
    form.append('file', new Blob([content], { type }), 'picture')
    form.append('token', token)
    form.append('key', key)
    const response = await fetch(`${running.address}/_host/upload.lumora.example/`, {
      method: 'POST',
      body: form,
    })
    return response.status
  }
  const file = (path: string, headers = {}) =>
    fetch(`${running.address}/_host/files.lumora.example/${path}`, { headers })

  it('keeps its files while another service starts on the same data', async () => {
    const { close } = await startService({ port: 0, data })
    expect(await (await file('logo.png')).text()).toContain('Lumora')
    await close()
  })

  it('stores what the token allows and gives ranges of it', async () => {
    const lin = await signedIn('林晓燕')
    const { token, prefix } = (
      await lin.get<{ token: string; prefix: string }>('/api/v3/user/qiniu-token?type=slide')
    ).data
    const content = new TextEncoder().encode('0123456789')
    expect(await upload(token, `${prefix}a.mp3`, content, 'audio/mpeg')).toBe(200)
    expect(await upload(token, 'elsewhere.mp3', content, 'audio/mpeg')).toBe(403)
    expect(await upload(token.replace(/:.{5}/, ':AAAAA'), `${prefix}b.mp3`, content, 'audio/mpeg')).toBe(401)
    const part = await file(`${prefix}a.mp3`, { Range: 'bytes=2-4' })
    expect([part.status, await part.text()]).toEqual([206, '234'])
    expect((await file('elsewhere.mp3')).status).toBe(404)
  })

  it('joins parts in the order of their numbers', async () => {
    const lin = await signedIn('林晓燕')
    const { token } = (await lin.post<{ token: string }>('/pc/generate_qiniu_token', {})).data
    const key = '1700000000000讲义 1.txt'
    const base = `${running.address}/_host/upload.lumora.example/buckets/cms-attachment/objects/${Buffer.from(key).toString('base64url')}/uploads`
    const send = async (method: string, path: string, body?: string) => {
      const headers = { Authorization: `UpToken ${token}` }
      const response = await fetch(base + path, { method, headers, ...(body && { body }) })
      return (await response.json()) as { uploadId: string; etag: string }
    }
    const { uploadId } = await send('POST', '')
    const second = await send('PUT', `/${uploadId}/2`, 'world')
    const first = await send('PUT', `/${uploadId}/1`, 'hello ')
    const parts = [
      { partNumber: 2, etag: second.etag },
      { partNumber: 1, etag: first.etag },
    ]
    await send('POST', `/${uploadId}`, JSON.stringify({ parts, fname: 'a.txt' }))
    expect(await (await file(encodeURIComponent(key))).text()).toBe('hello world')
  })
})

it('survives what no browser would send', async () => {
  const { port } = new URL(running.address)
  for (const [host, path] of [
    ['a b', '/'],
    ['www.lumora.example', '/_host/x'],
    ['files.lumora.example', '/%zz'],
  ]) {
    const socket = connect(Number(port), '127.0.0.1')
    socket.write(`GET ${path} HTTP/1.1\r\nHost: ${host}\r\nConnection: close\r\n\r\n`)
    await new Promise(resolve => socket.on('close', resolve).resume())
  }
  expect((await guest().get('/api/v3/user/login/pre-info')).code).toBe(0)
})

describe('the console', () => {
  it('lets calls fail as asked, as often as asked', async () => {
    const path = '/api/v3/user/login/pre-info'
    await control('fail', { path, times: 1, status: 504 })
    await control('fail', { path, times: 1, code: 50046 })
    const replies = [await guest().get(path), await guest().get(path), await guest().get(path)]
    expect(replies.map(({ status, code }) => [status, code])).toEqual([
      [504, 504],
      [200, 50046],
      [200, 0],
    ])
    await control('fail', { path, drop: true })
    await expect(guest().get(path)).rejects.toThrow()
  })

  it('keeps what was said, newest last, and forgets everything at a reset', async () => {
    const lin = await signedIn('林晓燕')
    await lin.post('/api/v3/user/update-config', { DanmukuConfig: { DanmuMode: 3 } })
    const log = (await control('log')) as unknown as { path: string; body: unknown }[]
    const sent = Object.values(log).findLast(entry => entry.path)
    expect(sent).toMatchObject({
      path: '/api/v3/user/update-config',
      body: { DanmukuConfig: { DanmuMode: 3 } },
    })
    expect((await lin.get('/api/v3/user/config')).data).toMatchObject({
      DanmukuConfig: { DanmuMode: 3, SpeedRatio: 0.095 },
    })
    await control('reset', {})
    expect(await lin.get('/api/v3/user/config')).toMatchObject({ code: 50000 })
  })
})
