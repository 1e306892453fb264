/**
 * The phone's line to the service. One browser can be many phones: each tab keeps its own sign-in and sends
 * it along by itself, where a cookie would be shared by all.
 */
import { reactive, watch } from 'vue'

export interface PlayablePerson {
  id: number
  name: string
  avatar: string
  /** 1 teaches, 2 learns. */
  occupation: number
  note: string
}

interface PhoneState {
  session: string
  person: PlayablePerson | null
  /** Names the lesson once somebody has checked in to it. */
  bearer: string
}

const saved = sessionStorage.getItem('phone')
export const phone: PhoneState = reactive(
  saved ? (JSON.parse(saved) as PhoneState) : { session: '', person: null, bearer: '' },
)
watch(phone, now => sessionStorage.setItem('phone', JSON.stringify(now)))

/** Address of the service's host, which may be a path on this machine. */
const base = location.href.replace(/\/phone\/.*$/, '')

/** The service refused; `code` says why. */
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
  })
  phone.bearer = response.headers.get('set-auth') ?? phone.bearer
  const reply = (await response.json()) as { code?: number; msg?: string; data?: unknown }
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
  Object.assign(phone, { session, person, bearer: '' })
}

export function signOut(): void {
  Object.assign(phone, { session: '', person: null, bearer: '' })
}

/** The service's pictures carry its host names, which an ordinary browser can't find. */
export function picture(address: string): string {
  const url = new URL(address, location.href)
  const here = url.hostname.endsWith('.lumora.example') && !location.hostname.endsWith('.lumora.example')
  return here ? `${location.origin}/_host/${url.hostname}${url.pathname}${url.search}` : address
}

export const socketAddress = `${base.replace(/^http/, 'ws')}/wsapp/`
