import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect } from 'vitest'
import { Caller } from './caller'
import { startService, type RunningService } from './service'

/** The host of a second edition. */
export const pellow = 'pellow.lumora.example'

/** The service of this test file, and its data folder. */
export let running: RunningService
export let data: string

/** Starts a service for the tests of the calling file, and resets it before each. */
export function useService(): void {
  beforeAll(async () => {
    data = mkdtempSync(join(tmpdir(), 'lumora-service-'))
    running = await startService({ port: 0, data })
  })
  afterAll(async () => {
    await running.close()
    rmSync(data, { recursive: true })
  })
  beforeEach(() => running.service.reset())
}

export const guest = (host?: string) => new Caller(running.address, host)
export const control = (path: string, body?: object, host?: string) =>
  body ? guest(host).post(`/_control/${path}`, body) : guest(host).get(`/_control/${path}`)

/** Signs somebody in with a QR code that the console confirms. */
export async function signedIn(person: string, host?: string): Promise<Caller> {
  const caller = guest(host)
  const { token } = (await caller.get<{ token: string }>('/api/v3/user/login/pre-info')).data
  await control('confirm', { person, token }, host)
  expect(await caller.post('/api/v3/user/login', { token })).toMatchObject({ code: 0 })
  return caller
}

export const whoAmI = async (caller: Caller) =>
  (await caller.get<{ name: string } | null>('/api/v3/user/basic-info')).data?.name

interface CheckIn {
  lessonId: string
  lessonToken: string
  identityId: number
  role: number
}
export const checkIn = (caller: Caller, body: object) => caller.post<CheckIn>('/api/v3/lesson/checkin', body)

interface OnLesson {
  lessonId: string
  courseName: string
  classroomName: string
  role: number
  clone: boolean
  openTeacher: boolean
}
export const onLesson = async (caller: Caller) =>
  (await caller.get<{ onLessonClassrooms: OnLesson[] }>('/api/v3/classroom/on-lesson')).data
    .onLessonClassrooms

/** Signs somebody in, checks in to a lesson (by default 陈志远's) and connects to its socket. */
export async function inLesson(
  person: string,
  role: 'addin' | 'student',
  { host, inviteCode = 'WL7A2' }: { host?: string; inviteCode?: string } = {},
) {
  const caller = await signedIn(person, host)
  const { data: entered } = await checkIn(caller, { inviteCode, source: 43, joinIfNotIn: true })
  const hello = { lessonid: entered.lessonId, userid: entered.identityId, auth: entered.lessonToken, role }
  const line = await caller.join(hello)
  /** What the service answered to `hello`. */
  const welcome = await line.next('hello')
  return { caller, hello, welcome, line, lessonid: entered.lessonId }
}
