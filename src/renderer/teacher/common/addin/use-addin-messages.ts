import type { FromAddin } from '@/shared/addin-messages'
import { array, id, idOrEmpty, number, object, optional, string, type Fields } from '@/shared/shape'
import { useStore } from '@/store'
import { onScopeDispose } from 'vue'

export type AddinHandlers = { [Op in FromAddin['op']]?: (message: FromAddin<Op>) => unknown }

const text = optional(string)
const deck = { presentationId: id, title: text, slides: optional(array(object({}))) }

/** The fields that reach the store or the lesson socket. A message that does not match is dropped. */
const checks: { [Op in FromAddin['op']]?: Fields } = {
  helloexe: { curpresname: text },
  newlesson: { title: text, path: text },
  prestitle: { title: text },
  presentationopened: { path: text, name: text },
  presentationclosed: { path: string },
  presentationcreated: { presentation: object(deck) },
  presentationupdated: { presentation: object(deck) },
  showpresasync: { presentation: optional(object({ ...deck, presentationId: optional(idOrEmpty) })) },
  slidesupdated: { slides: array(object({ slideId: id, cover: string })) },
  preschanged: { presentationid: id },
  beginslideshow: { left: optional(number), top: optional(number) },
  showpresentation: { presentation: id, slideindex: number },
  slidenav: { to: number },
}

/** Handles the messages of the add-in on Windows, each one and in order, until the calling component unmounts. */
export function useAddinMessages(handlers: AddinHandlers): void {
  async function processAddinMsg(message: FromAddin): Promise<void> {
    const { op } = message
    if (!Object.hasOwn(handlers, op)) return
    try {
      object(checks[op] ?? {})(message, op)
      await (handlers[op] as (message: FromAddin) => unknown)(message)
    } catch (error) {
      console.error(`[addinMsg ${op}] exception:%s`, error)
    }
  }

  onScopeDispose(
    useStore().subscribe(({ type, payload }) => {
      if (type === 'setAddinMsg' && payload) void processAddinMsg(payload)
    }),
  )
}
