import type { Page } from 'playwright-core'
import type { Caller } from '../../service/caller'
import type { CourseEntry } from '../../src/shared/records/course'
import type { DirectorMember, DirectorProgram } from '../../src/shared/records/director'
import type { ClientUnderTest } from '../support/client'
import { openDirector } from './director'

/** One of the teacher's classrooms. 林晓燕 teaches the default one, with 陈志远 and 45 students. */
export async function classroomIdOf(teacher: Caller, name = '2024级1班'): Promise<number> {
  const { courses } = (await teacher.get<{ courses: CourseEntry[] }>('/api/v3/classroom/drop-down')).data
  const classrooms = courses.flatMap(course => course.classrooms)
  return Number(classrooms.find(({ classroomName }) => classroomName === name)!.classroomId)
}

/** Makes members of the scheme's classroom its guests, and returns them in the order of `names`. */
export async function addGuests(
  teacher: Caller,
  { liveCasterId, classroomId }: DirectorProgram,
  names: string[],
): Promise<DirectorMember[]> {
  const query = `liveCasterId=${liveCasterId}&classroomId=${classroomId}`
  const { data } = await teacher.get<DirectorMember[]>(`/api/v3/live/caster/members?${query}`)
  const guests = names.map(name => data.find(member => member.name === name)!)
  const identityIds = guests.map(({ identityId }) => identityId)
  await teacher.post('/api/v3/live/caster/add-guest', { liveCasterId, identityIds })
  return guests
}

/** Presses Start in the editor and confirms the record settings. */
export async function pressStart(editor: Page): Promise<void> {
  await editor.locator('.header-button.primary').click()
  await editor.locator('.record-setting footer .button-blue').click()
}

/**
 * Opens a linked scheme and starts its lesson. No lesson may be running in its classroom. `setting` is laid over
 * the record settings first, such as `{ mode: 0, location }`.
 */
export async function putOnAir(client: ClientUnderTest, scheme: DirectorProgram, setting?: object) {
  if (setting) await client.dispatch('director/setSetting', setting)
  const station = await openDirector(client, scheme)
  await pressStart(station)
  await station.locator('.director-station').waitFor()
  const lessonId = /lessonId=(\w+)/.exec(station.url())![1]!
  return { station, lessonWindow: await client.window('#/lesson/'), lessonId }
}
