import { storageAvailable } from '@/renderer/common/common-utils'
import { AI_ASSISTANT_TOOLBAR_DISABLE_KEY } from '@/shared/ai-constants'
import type { User } from '@/shared/records/user'

type Owner = Pick<User, 'id'> | null | undefined

const keyOf = (user: NonNullable<Owner>) => `${AI_ASSISTANT_TOOLBAR_DISABLE_KEY}_${user.id}`

/** Whether the teacher has turned off the buttons beside selected shapes. The home page reads it too. */
export const areButtonsOff = (user: Owner): boolean =>
  Boolean(user) && localStorage.getItem(keyOf(user!)) !== null

export function keepButtonsOff(user: Owner, off: boolean): void {
  if (!user || !storageAvailable(localStorage)) return
  if (off) localStorage.setItem(keyOf(user), String(user.id))
  else localStorage.removeItem(keyOf(user))
}
