/**
 * The phone's calls to the service. One browser can be many phones: each tab keeps its own session and sends
 * it in a header, because a cookie would be shared by all tabs.
 */
import { reactive, ref, watch } from 'vue'
import type { Roles } from '@/shared/constants'

export interface PlayablePerson {
  id: number
  name: string
  avatar: string
  /** 1 is a teacher, 2 a student. */
  occupation: number
  note: string
}

export interface EnteredLesson {
  lessonId: string
  courseName: string
  classroomName: string
  /** The person's role in the classroom. */
  role: Roles
  identityId: number
  lessonToken: string
}

interface PhoneState {
  session: string
  person: PlayablePerson | null
  /** Identifies the lesson after a check-in. */
  bearer: string
  lesson: EnteredLesson | null
}

/** Address of the service's host, which may be a path on this machine. */
const base = location.href.replace(/\/phone\/.*$/, '')

const signedOut: PhoneState = { session: '', person: null, bearer: '', lesson: null }
const signedOutCode = 50000

/** Survives a reload. Each server has its own people, so the key names the server. */
const storageKey = `phone ${base}`
export const phone: PhoneState = reactive({
  ...signedOut,
  ...(JSON.parse(sessionStorage.getItem(storageKey) ?? '{}') as Partial<PhoneState>),
})
watch(phone, now => sessionStorage.setItem(storageKey, JSON.stringify(now)))

/** False from a request that got no response until the next one that gets one. */
export const reachable = ref(true)

/** The service refused the request; `code` says why. */
export class Refused extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message)
  }
}

async function call<T>(method: string, path: string, body?: object): Promise<T> {
  const response = await fetch(base + path, {
    method,
    headers: {
      'Content-Type': 'application/json',
      ...(phone.session && { 'X-Phone-Session': phone.session }),
      ...(phone.bearer && { Authorization: `Bearer ${phone.bearer}` }),
    },
    ...(body && { body: JSON.stringify(body) }),
  }).catch((error: unknown) => {
    reachable.value = false
    throw error
  })
  reachable.value = true
  phone.bearer = response.headers.get('set-auth') ?? phone.bearer
  const reply = (await response.json()) as { code?: number; msg?: string; data?: unknown }
  // The service forgets all sessions when it is restarted or reset.
  if (reply.code === signedOutCode) signOut()
  if (!response.ok || reply.code) throw new Refused(reply.code ?? response.status, reply.msg ?? '')
  return (path.startsWith('/phone/') ? reply : reply.data) as T
}

export const get = <T>(path: string) => call<T>('GET', path)
export const post = <T = unknown>(path: string, body?: object) => call<T>('POST', path, body)

export async function signInAs(personId: number): Promise<void> {
  const { session, person } = await post<{ session: string; person: PlayablePerson }>(
    '/phone/calls/sign-in',
    {
      personId,
    },
  )
  Object.assign(phone, signedOut, { session, person })
}

export function signOut(): void {
  Object.assign(phone, signedOut)
}

/** The service's pictures carry its host names, which an ordinary browser can't find. */
export function picture(address: string): string {
  const url = new URL(address, location.href)
  const isHidden = location.protocol === 'http:' && url.protocol === 'https:'
  return isHidden ? `${location.origin}/_host/${url.hostname}${url.pathname}${url.search}` : address
}

export const socketAddress = `${base.replace(/^http/, 'ws')}/wsapp/`
