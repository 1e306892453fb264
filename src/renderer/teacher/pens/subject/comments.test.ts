import type { PenOwner } from '@/shared/records/pens'
import { expect, it, vi } from 'vitest'
import type { SubjectComment } from '../lesson-database'
import { remarksFor } from './comments'

vi.mock('../lesson-database', () => ({ lessonDB: {} }))

it('sends each student the comments by the pen that is theirs now, and nobody those of somebody else', () => {
  const penOwners = (pens: Record<string, number>) =>
    Object.entries(pens).map(([penSerial, uid]) => ({ uid, penSerial }) as PenOwner)
  // The first has kept the pen, the second has a new one, the third none any more, the fourth that of the third, and the
  // fifth has given it to a newcomer. The last two have swapped theirs between two comments.
  const owners = penOwners({ P1: 1, P7: 2, P4: 6, P3: 4, P5: 7, P8: 9, P9: 8 })
  const written: [penSerial: string, uid: number][] = [
    ...Object.entries({ P1: 1, P2: 2, P3: 3, P4: 4, P5: 5, P7: 2, P8: 8 }),
    ['P9', 8],
  ]
  const comments = written.map(
    ([penSerial, uid]) => ({ uid, penSerial, pageSerial: `of ${penSerial}` }) as SubjectComment,
  )
  const sent = remarksFor(owners, comments).map(({ device_id, remark_detail }) => [
    device_id,
    remark_detail.remark.lines.map(({ pageSerial }) => pageSerial),
  ])
  expect(Object.fromEntries(sent)).toEqual({
    P1: ['of P1'],
    P7: ['of P2', 'of P7'],
    P3: ['of P4'],
    P9: ['of P8', 'of P9'],
  })
})
