import type { FromAddin, FromMacAddin } from '@/shared/addin-messages'
import { array, id, idOrEmpty, number, object, optional, string, type Fields } from '@/shared/shape'
import { useStore } from '@/store'
import { onScopeDispose } from 'vue'
import { whenTaken } from '../projector'

export type AddinHandlers = { [Op in FromAddin['op']]?: (message: FromAddin<Op>) => unknown }
export type MacAddinHandlers = { [Op in FromMacAddin['op']]?: (message: FromMacAddin<Op>) => unknown }

const text = optional(string)
const deck = { presentationId: id, title: text, slides: optional(array(object({}))) }
const presentationOps = {
  newlesson: { title: text, path: text },
  presentationopened: { path: text, name: text },
  presentationclosed: { path: string },
}

/** The fields that reach the store or the lesson socket. A message that does not match is dropped. */
const checks: { [Op in FromAddin['op']]?: Fields } = {
  ...presentationOps,
  helloexe: { curpresname: text },
  prestitle: { title: text },
  presentationcreated: { presentation: object(deck) },
  presentationupdated: { presentation: object(deck) },
  showpresasync: { presentation: optional(object({ ...deck, presentationId: optional(idOrEmpty) })) },
  slidesupdated: { slides: array(object({ slideId: id, cover: string })) },
  preschanged: { presentationid: id },
  beginslideshow: { left: optional(number), top: optional(number) },
  showpresentation: { presentation: id, slideindex: number },
  slidenav: { to: number },
}

const macChecks: { [Op in FromMacAddin['op']]?: Fields } = {
  ...presentationOps,
  hello: { curpresname: text },
  showpresentation: { pptsid: optional(id), slideindex: number, step: optional(number) },
  slidenav: { pptsid: optional(id), to: number, step: optional(number) },
  delete: { slides: optional(array(id)) },
}

type Handler = (message: never) => unknown

async function handle(
  message: { op: string },
  handlers: Record<string, Handler>,
  shapes: Record<string, Fields>,
): Promise<void> {
  const { op } = message
  if (!Object.hasOwn(handlers, op)) return
  // Another may begin while this one ends.
  while (whenTaken()) await whenTaken()
  try {
    await handlers[op]!(object(shapes[op] ?? {})(message, op) as never)
  } catch (error) {
    console.error(`[addinMsg ${op}] exception:%s`, error)
  }
}

/** Handles the messages of the add-in on Windows, each one and in order, until the calling component unmounts. */
export function useAddinMessages(handlers: AddinHandlers): void {
  onScopeDispose(
    useStore().subscribe(({ type, payload }) => {
      if (type === 'setAddinMsg' && payload) void handle(payload, handlers, checks)
    }),
  )
}

/** The same for the add-in on macOS. */
export function useMacAddinMessages(handlers: MacAddinHandlers): void {
  onScopeDispose(
    useStore().subscribe(({ type, payload }) => {
      if (type === 'setMacAddinMsg' && payload) void handle(payload, handlers, macChecks)
    }),
  )
}
