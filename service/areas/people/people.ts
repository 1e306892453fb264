import type { World } from '../../core/world'
import { defaultSettings } from '../settings/settings'

/** Everybody's password. */
const password = 'lumora2026'

/** A person's occupation at the school. */
export const Occupation = { TEACHER: 1, STUDENT: 2 } as const

export interface Person {
  id: number
  /** Lessons and sockets know people by this id, not by the account's. */
  identityId: number
  name: string
  avatar: string
  occupation: number
  schoolNumber: string
  phone: string
  email: string
  password: string
  /** The school identity has been verified. */
  bound: boolean
  /** Settings by key or group, as the client posts them. */
  settings: Record<string, unknown>
  language: 'zh-cn' | 'en'
  /** What this account is useful for; shown in the greeting and on the phone page. */
  note?: string
}

/** Adds a student, unless `rest` says otherwise. */
export function addPerson(world: World, name: string, rest: Partial<Person> = {}): Person {
  const n = world.people.size
  const id = world.newId()
  const person: Person = {
    id,
    identityId: id + 5_000_000,
    name,
    avatar: `https://${world.host}/portraits/${id}.svg`,
    occupation: Occupation.STUDENT,
    schoolNumber: `2024${String(1000 + n)}`,
    phone: `1390000${String(1000 + n)}`,
    email: `s${1000 + n}@yunling.test`,
    password,
    bound: true,
    settings: defaultSettings(),
    language: 'zh-cn',
    ...rest,
  }
  world.people.set(id, person)
  return person
}

/** The signed-in user's record. */
export function userRecord(world: World, person: Person) {
  return {
    id: person.id,
    identityId: person.identityId,
    name: person.name,
    nickname: person.name,
    avatar: person.avatar,
    role: person.occupation,
    school: person.bound ? world.university.name : '',
    universityId: world.university.id,
    universityName: world.university.name,
    schoolNumber: person.schoolNumber,
    phoneNumber: person.phone.replace(/(?<=^\d{3})\d{4}/, '****'),
    binding: person.bound,
    dateJoined: '2021-09-01T08:00:00+08:00',
  }
}
