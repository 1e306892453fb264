import type { Page } from 'playwright-core'
import { Caller, type LessonLine } from '../../service/caller'
import type { Entry, RequestEntry } from '../../service/core/journal'
import type { ClientUnderTest } from './client'

interface Person {
  id: number
  name: string
  /** 1 teaches, 2 learns. */
  occupation: number
}

interface LessonState {
  id: string
  title: string
  inviteCode: string
  endedAt: number | null
  announced: boolean
  checkins: number
  connected: { name: string; role: 'addin' | 'student' }[]
}

/** The people around the client: their phones, and what the service knows of them. */
export class School {
  private readonly console: Caller

  constructor(private readonly client: ClientUnderTest) {
    this.console = new Caller(client.service.address)
  }

  async people(): Promise<Person[]> {
    const reply = await this.console.get('/phone/calls/people')
    return reply['people'] as Person[]
  }

  /** Somebody's phone, signed in. */
  async phoneOf(name: string): Promise<Caller> {
    const person = (await this.people()).find(one => one.name === name)
    const phone = new Caller(this.client.service.address)
    const { session } = await phone.post('/phone/calls/sign-in', { personId: person!.id })
    phone.cookie = `sid=${String(session)}`
    return phone
  }

  /** Comes into a lesson by the code that the class sees. */
  async checkIn(name: string, inviteCode: string): Promise<Visitor> {
    const phone = await this.phoneOf(name)
    const { data } = await phone.post<Entered>('/api/v3/lesson/checkin', {
      inviteCode,
      source: 1,
      joinIfNotIn: true,
    })
    const { lessonId, classroomId, identityId: userid, lessonToken: auth } = data
    const connect = (role: 'addin' | 'student') => phone.join({ lessonid: lessonId, userid, auth, role })
    return { phone, lessonId, classroomId, connect }
  }

  async lessons(): Promise<LessonState[]> {
    return (await this.console.get('/_control/state'))['lessons'] as LessonState[]
  }

  async lesson(id: string): Promise<LessonState> {
    return (await this.lessons()).find(lesson => lesson.id === id)!
  }

  /** What the service heard and said after entry number `since`. */
  async log(since = 0): Promise<Entry[]> {
    return Object.values(await this.console.get(`/_control/log?since=${since}`)).filter(
      (entry): entry is Entry => typeof entry === 'object' && entry !== null && 'kind' in entry,
    )
  }

  control = (what: string, body: object = {}) => this.console.post(`/_control/${what}`, body)
}

interface Entered {
  lessonId: string
  classroomId: number
  identityId: number
  lessonToken: string
}

export interface Visitor extends Pick<Entered, 'lessonId' | 'classroomId'> {
  phone: Caller
  connect: (role: 'addin' | 'student') => Promise<LessonLine>
}

/** 陈志远's running lesson. 赵敏 could teach it too. */
export const inviteCode = 'WL7A2'

/** Goes into it by its card on the home page. */
export async function enterLesson(page: Page): Promise<void> {
  await page.evaluate(`location.hash = '/index'`)
  await page.getByRole('listitem').filter({ hasText: '物理实验班' }).first().click()
  await page.getByText(inviteCode).waitFor()
}

export const isRequest = (entry: Entry): entry is RequestEntry => entry.kind === 'request'
