/*
 * Fills a new world with lessons in different states: running, over, taught together with a second
 * classroom, or made for an older client. Classrooms and people must exist already, as they are
 * looked up by code and name. All times count back from the given now.
 */
import type { World } from '../../core/world'
import { classroomByCode } from '../classrooms/seed'
import { personNamed } from '../people/seed'
import type { Lesson } from './lessons'

const minute = 60_000
const week = 7 * 24 * 60 * minute

export function seedLessons(world: World, now: number): void {
  function add(
    classroomCode: string,
    title: string,
    teacher: string,
    inviteCode: string,
    rest: Partial<Lesson> = {},
  ) {
    const classroom = classroomByCode(world, classroomCode)
    const opener = personNamed(world, teacher)
    const id = String(world.newId())
    // At most the first 24 members, in the order they were added to the classroom.
    const here = [...classroom.members.keys()].slice(0, 24)
    // Check-ins come two seconds apart, so the third person is four seconds after the first. The
    // overrides are spread last and therefore win over these defaults.
    world.lessons.set(id, {
      id,
      title,
      classroomId: classroom.id,
      cloneClassroomIds: [],
      openedBy: opener.id,
      startedAt: now - 12 * minute,
      inviteCode,
      version: 5,
      dynamicCode: false,
      passingCodes: new Map(),
      informal: false,
      checkins: new Map(here.map((person, n) => [person, now - 12 * minute + n * 2000])),
      announcedBy: opener.identityId,
      ...rest,
    })
  }

  // The lessons that a newcomer opens first are still empty, so that any phone's check-in shows on the screen.
  const empty = () => ({ checkins: new Map<number, number>() })

  // The first account sees only a lesson of its own. The special cases belong to the other teachers.
  add('GSMA03', '第八讲 不定积分', '林晓燕', 'GS8E6', empty())
  add('DXWL01', '第七讲 动量守恒', '陈志远', 'WL7A2')
  add('AEWA01', 'Week 6: Building an argument', 'Emma Clarke', 'EW6B3', empty())
  add('DXWL02', '第三讲 热力学', '陈志远', 'WL3C4', {
    cloneClassroomIds: [classroomByCode(world, 'DXWL03').id],
    startedAt: now - 40 * minute,
  })
  add('AEWC01', 'Tutorial: essay outlines', 'Emma Clarke', 'EWT55')
  add('AEWD01', 'Mock exam', 'Emma Clarke', 'EWM66')
  add('AEWB01', 'Reading research papers', 'Emma Clarke', 'EWS88')
  // Over for almost two weeks, after 90 minutes of teaching.
  add('GSMA01', '第一讲 极限', '林晓燕', 'GS1D5', {
    startedAt: now - 2 * week,
    endedAt: now - 2 * week + 90 * minute,
  })
  // Any version but 5 puts a lesson in the older list.
  add('DXWL04', '习题课', '陈志远', 'WLX44', { version: 4.3, startedAt: now - 3 * 60 * minute })
  add('AEWE01', 'Short stories', 'Emma Clarke', 'EWR77', { version: 4.3, startedAt: now - 2 * 60 * minute })
}
