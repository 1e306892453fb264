import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'

/** Until the engine has set `local`, the user's own ids stand in for it. */
export function isLocalMember(id: Id): boolean {
  const { local, user } = useStore().state
  return local ? sameId(id, local) : sameId(id, user?.id) || sameId(id, user?.identityId)
}
