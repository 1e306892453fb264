import type { PenRemark } from '@/shared/endpoints/pens'
import { refusal, ServiceError } from '../../core/errors'
import { perLesson, perWorld } from '../../core/state'
import type { World } from '../../core/world'
import { roleIn, type Lesson } from '../lessons/lessons'
import type { Person } from '../people/people'

/** The school's pens: the owner by pen serial. */
export const penOwnersOf = perWorld(() => new Map<string, Person>())

/** What the teacher's client has handed over, by problem id. */
export const paperWorkOf = perLesson(
  () => new Map<string, { pages?: Record<string, string>; remarks?: PenRemark[] }>(),
)

/** The owner of a pen that may take part in this lesson. */
export function ownerIn(world: World, lesson: Lesson, penSerial: string): Person {
  const owner = penOwnersOf(world).get(penSerial)
  if (!owner || !roleIn(world, lesson, owner))
    throw new ServiceError(refusal.notAMember, '该设备未绑定本班学生')
  return owner
}
