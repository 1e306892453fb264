import { sameId } from '@/shared/records/id'
import type { Speaker } from '@/shared/records/meeting'
import type { Member } from '@/shared/records/member'
import type { User } from '@/shared/records/user'

/** The user's own tile, and everybody else who has checked in or is in the meeting, oldest first. */
export function checkinRow(user: User | null, members: readonly Member[], speakers: readonly Speaker[]) {
  const isUser = ({ id }: Pick<Speaker, 'id'>) => sameId(id, user?.id) || sameId(id, user?.identityId)
  const ownId = user?.identityId ?? user?.id ?? 0
  const teacher: Speaker = speakers.find(isUser) ?? {
    id: ownId,
    uid: ownId,
    name: user?.name ?? '',
    avatar: user?.avatar,
    audio: false,
    video: false,
    active: false,
  }

  // A map keeps an entry's place when it is replaced.
  const entries = new Map<string, Speaker>()
  for (const { role: _role, ...member } of members) entries.set(String(member.id), member)
  for (const speaker of speakers) entries.set(String(speaker.id), { ...speaker, joined: true })
  const list = [...entries.values()].filter(entry => !isUser(entry))

  return { teacher, latest: list.slice(-6).reverse(), moreCheckins: list.slice(-10, -6) }
}
