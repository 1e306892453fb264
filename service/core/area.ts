import type { IncomingMessage as HttpRequest } from 'node:http'
import type { Duplex } from 'node:stream'
import type { IncomingMessage } from '@/shared/lesson-messages'
import type { Behaviour } from '../areas/simulated-class/student'
import type { MemberCall, Ops } from './ops'
import type { Call, Router } from './router'
import type { Service } from '../service'
import type { World } from './world'

export type AcceptSocket = (service: Service, request: HttpRequest, connection: Duplex, head: Buffer) => void

/** What one folder of `areas/` adds to the service. Everything is optional. */
export interface Area {
  /** Registers paths on the editions' web hosts. */
  routes?: (routes: Router) => void
  /** Registers paths on other hosts, by host name. */
  hostRoutes?: Record<string, (routes: Router) => void>
  /** Accepts WebSockets on other hosts, by host name and path. */
  hostSockets?: Record<string, Record<string, AcceptSocket>>
  /** Registers handlers for messages of the lesson socket. */
  ops?: (ops: Ops) => void
  /** Fills a new world. The areas listed before this one are seeded already. */
  seed?: (world: World, now: number) => void
  /** Fields added to the answer to a member's hello. */
  hello?: (call: MemberCall) => Partial<IncomingMessage<'hello'>>
  /** Fields added to `/_control/state`. */
  consoleState?: (call: Call) => object
  /** What simulated students do, by a name that the console can choose. Each runs once for every student. */
  behaviours?: Record<string, Behaviour>
}

/** Merges the areas' fields into one record. Throws if two of them set the same field. */
export function mergeFields<Fields extends object>(parts: (Fields | undefined)[]): Fields {
  const entries = parts.flatMap(part => Object.entries(part ?? {}))
  const merged: Record<string, unknown> = {}
  for (const [name, value] of entries) {
    if (Object.hasOwn(merged, name)) throw new Error(`Two areas set the field "${name}"`)
    merged[name] = value
  }
  return merged as Fields
}
