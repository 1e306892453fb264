import { API, getApiHost } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { storageAvailable } from '@/renderer/common/common-utils'
import { indexIpc } from '@/renderer/common/index-ipc'
import { sameId, type Id } from '@/shared/records/id'

/** The ids of all users who have accepted the agreement in this client, as JSON. */
const acceptedKey = 'AI_PROTOCOL'

function acceptedUsers(): Id[] {
  try {
    const users = JSON.parse(localStorage.getItem(acceptedKey) ?? '[]') as unknown
    return Array.isArray(users) ? users : []
  } catch {
    return []
  }
}

export const hasAcceptedAgreement = (user: { id: Id } | null | undefined): boolean =>
  Boolean(user) && acceptedUsers().some(id => sameId(id, user!.id))

export function acceptAgreement({ id }: { id: Id }): void {
  if (storageAvailable(localStorage)) {
    localStorage.setItem(acceptedKey, JSON.stringify([...acceptedUsers(), id]))
  }
}

/** A check that fails counts as not bound. */
export async function isPhoneBound(): Promise<boolean> {
  const reply = await callService('GET', API.is_bind_phone)
  return Boolean(reply.ok && reply.data?.user_profile?.phone_number)
}

/** Opens the full text in the system's browser. */
export const openAgreement = (): void =>
  indexIpc.openExternal(`${getApiHost()}/mobile-app/private-url?platform=lmr&key=ai_secret_url`)
