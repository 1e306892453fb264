/*
 * Gives the console page its typed access to the service: reading the state, reading the log and
 * posting actions. Each request goes through `answer`, which turns a refusal into a thrown error,
 * so callers handle failure as a rejected promise.
 */
import type { Entry } from '../../core/journal'

export interface State {
  editions: { edition: number; host: string }[]
  host: string
  people: {
    id: number
    identityId: number
    name: string
    phone: string
    email: string
    password: string
    note?: string
  }[]
  qrCodes: { token: string; step: string; asksDigits: boolean; digits: string; person: string | null }[]
  sms: { phone: string; code: string; sentAt: number }[]
  lessons: {
    id: string
    title: string
    classroom: string
    inviteCode: string
    startedAt: number
    endedAt: number | null
    checkins: number
    connected: { name?: string; role: string }[]
  }[]
  /** Number of simulated students by lesson id. */
  simulated: Record<string, number>
  faults: { path: string; times: number }[]
  update: { version: 'none' | 'minor' | 'major'; number: string }
}

/** Each edition's console is under that edition's base path. */
const base = location.href.replace(/\/_control\/.*$/, '/_control')

/**
 * Links to another edition's console on the same origin, whereas the requests below stay with the
 * edition whose page is open.
 */
export const consoleOf = (host: string) => `${location.origin}/_host/${host}/_control/`

/**
 * The body is parsed before the status is checked, because a refusal carries its reason there as
 * `msg`. The cast to `T` checks nothing at run time.
 */
async function answer<T>(response: Response): Promise<T> {
  const reply = (await response.json()) as { msg?: string }
  if (!response.ok) throw new Error(reply.msg)
  return reply as T
}

export const readState = async () => answer<State>(await fetch(`${base}/state`))
export const readLog = async (since: number) => answer<Entry[]>(await fetch(`${base}/log?since=${since}`))

export const act = async (name: string, body: object = {}) =>
  answer(
    await fetch(`${base}/${name}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    }),
  )
