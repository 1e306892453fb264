/** The teacher's comment strokes in the database. Whatever reads or changes them rejects if the database fails. */
import type { PenRemark } from '@/shared/endpoints/pens'
import { sameId, type Id } from '@/shared/records/id'
import type { CommentLines, PenOwner } from '@/shared/records/pens'
import { lessonDB, type SubjectComment } from '../lesson-database'
import { markUnsent } from './unsent-comments'

/** One page of one student's answer, and the pens that may have written it. New comments name the last one. */
export interface PageKey {
  problemId: string
  penSerials: string[]
  pageSerial: string
}

const rowsOf = (problemId: Id) => lessonDB.subjectComment.where('problemId').equals(String(problemId))
const rowsOn = ({ problemId, penSerials, pageSerial }: PageKey) =>
  rowsOf(problemId).and(row => penSerials.includes(row.penSerial) && row.pageSerial === pageSerial)

export const readComments = async (page: PageKey): Promise<CommentLines[]> =>
  (await rowsOn(page).toArray()).map(row => row.lines)

export const addComment = ({ penSerials, ...page }: PageKey, lines: CommentLines) =>
  Promise.all([
    lessonDB.subjectComment.add({ ...page, penSerial: penSerials.at(-1)!, lines }),
    markUnsent(page.problemId),
  ])

export async function removeLastComment(page: PageKey): Promise<void> {
  const removed = await lessonDB.transaction('rw', lessonDB.subjectComment, async () => {
    const last = await rowsOn(page).last()
    if (last) await lessonDB.subjectComment.delete(last.id)
    return last
  })
  if (removed) await markUnsent(page.problemId)
}

export const readAllComments = (problemId: Id) => rowsOf(problemId).toArray()

/**
 * Comments as the service takes them, by the pens that their students have now. It would refuse them all for one pen without an
 * owner, and give those for a pen that has changed hands to somebody else. So whoever has no pen gets none.
 */
export function remarksFor(
  owners: readonly PenOwner[],
  writers: readonly PenOwner[],
  comments: SubjectComment[],
): PenRemark[] {
  function penOf({ penSerial }: SubjectComment): string | undefined {
    // The pen may only have been registered afterwards.
    const writer = [...writers, ...owners].find(owner => owner.penSerial === penSerial)
    return owners.findLast(({ uid }) => sameId(uid, writer?.uid))?.penSerial
  }
  return [...new Set(comments.map(penOf))].flatMap(pen => {
    if (!pen) return []
    const lines = comments
      .filter(comment => penOf(comment) === pen)
      .map(({ lines, pageSerial }) => ({ coords: lines, pageSerial }))
    return { device_id: pen, remark_detail: { type: 'hw', remark: { lines } } }
  })
}
