/*
 * Keeps the meeting accounts that people link, separately for each world. `bindAccount` checks a
 * name against those of everybody in the world before it adds it, and `seedAccounts` uses the same
 * way in for the first ones.
 */
import type { MeetingAccount } from '@/shared/tencent-meeting'
import { ServiceError } from '../../core/errors'
import { perWorld } from '../../core/state'
import type { World } from '../../core/world'
import type { Person } from '../people/people'
import { personNamed } from '../people/seed'

const accountsByPerson = perWorld(() => new Map<number, MeetingAccount[]>())

/** The Tencent Meeting accounts that somebody has linked, oldest first. */
export const accountsOf = (world: World, person: Person): MeetingAccount[] =>
  accountsByPerson(world).get(person.id) ?? []

/** `accountType` 0 is a free account, 2 a company's. */
export function bindAccount(world: World, person: Person, username: string, accountType = 0): MeetingAccount {
  if (!username.trim()) throw new ServiceError(400, '请输入腾讯会议账号')
  // The accounts of all persons, since a name may be linked only once in a world. Their count also
  // numbers the new one: after four comes `open-5`.
  const taken = [...accountsByPerson(world).values()].flat()
  if (taken.some(account => account.username === username)) throw new ServiceError(400, '该账号已被绑定')
  const account = { openId: `open-${taken.length + 1}`, username, accountType }
  // A new array is stored, so a list handed out earlier does not change.
  accountsByPerson(world).set(person.id, [...accountsOf(world, person), account])
  return account
}

export function seedAccounts(world: World): void {
  for (const name of ['陈志远', '林晓燕']) {
    bindAccount(world, personNamed(world, name), `${name}（学校）`, 2)
    bindAccount(world, personNamed(world, name), `${name}（个人）`)
  }
}
