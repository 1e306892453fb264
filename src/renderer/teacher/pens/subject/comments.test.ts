import type { PenMember } from '@/shared/records/board'
import type { PenOwner } from '@/shared/records/pens'
import { expect, it, vi } from 'vitest'
import type { SubjectComment } from '../lesson-database'
import { remarksFor } from './comments'

vi.mock('../lesson-database', () => ({ lessonDB: {} }))

it('sends each student the comments by the pen that is theirs now, and nobody those of somebody else', () => {
  const writers = [
    { uid: 1, name: 'has kept the pen', penSerials: ['P1'] },
    { uid: 2, name: 'has a new pen', penSerials: ['P2', 'P7'] },
    { uid: 3, name: 'has none any more', penSerials: ['P3'] },
    { uid: 4, name: 'has the pen of the one before', penSerials: ['P4'] },
    { uid: 5, name: 'has given the pen to a newcomer', penSerials: ['P5'] },
  ] as PenMember[]
  const owners = Object.entries({ P1: 1, P7: 2, P4: 6, P3: 4, P5: 7 }).map(
    ([penSerial, uid]) => ({ uid, penSerial }) as PenOwner,
  )
  const comments = ['P1', 'P2', 'P3', 'P4', 'P5', 'P7'].map(
    penSerial => ({ penSerial, pageSerial: `of ${penSerial}` }) as SubjectComment,
  )
  const sent = remarksFor(owners, writers, comments).map(({ device_id, remark_detail }) => [
    device_id,
    remark_detail.remark.lines.map(({ pageSerial }) => pageSerial),
  ])
  expect(Object.fromEntries(sent)).toEqual({ P1: ['of P1'], P7: ['of P2', 'of P7'], P3: ['of P4'] })
})
