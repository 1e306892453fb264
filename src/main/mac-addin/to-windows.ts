import type { FromMacAddin } from '@/shared/addin-messages'
import { lumo } from '../lumo'

/** Messages from before the first page could hear them. */
const waiting: FromMacAddin[] = []

/** Hands a message to the windows' handlers, in order, once there is a page to hear it. */
export function toWindows(message: FromMacAddin): void {
  if (lumo.isReady && waiting.length === 0) lumo.store.dispatch('setMacAddinMsg', message)
  else if (waiting.push(message) === 1) deliverWhenReady()
}

function deliverWhenReady(): void {
  if (!lumo.isReady) return void setTimeout(deliverWhenReady, 100)
  for (const message of waiting.splice(0)) lumo.store.dispatch('setMacAddinMsg', message)
}

type Permission = FromMacAddin<'permissionrefused'>['permission']
const refused = new Set<Permission>()

/** Has the teacher told, once, where to give a permission that macOS has refused. */
export function reportRefusal(permission: Permission): void {
  if (refused.has(permission)) return
  refused.add(permission)
  toWindows({ op: 'permissionrefused', permission })
}
