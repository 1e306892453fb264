/** The teacher's comment strokes in the database. Whatever reads or changes them rejects if the database fails. */
import type { PenRemark } from '@/shared/endpoints/pens'
import { sameId, type Id } from '@/shared/records/id'
import type { CommentLines, PenOwner } from '@/shared/records/pens'
import { lessonDB, type SubjectComment } from '../lesson-database'
import { markUnsent } from './unsent-comments'

/** One page of one student's answer, and the pen that the student has. */
export type PageKey = Pick<SubjectComment, 'problemId' | 'uid' | 'penSerial' | 'pageSerial'>

const rowsOf = (problemId: Id) => lessonDB.subjectComment.where('problemId').equals(String(problemId))
const rowsOn = ({ problemId, uid, pageSerial }: PageKey) =>
  rowsOf(problemId).and(row => sameId(row.uid, uid) && row.pageSerial === pageSerial)

export const readComments = async (page: PageKey): Promise<CommentLines[]> =>
  (await rowsOn(page).toArray()).map(row => row.lines)

export const addComment = (page: PageKey, lines: CommentLines) =>
  Promise.all([lessonDB.subjectComment.add({ ...page, lines }), markUnsent(page.problemId)])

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
 * owner. So whoever has no pen gets none.
 */
export function remarksFor(owners: readonly PenOwner[], comments: SubjectComment[]): PenRemark[] {
  const penOf = (comment: SubjectComment) => owners.findLast(({ uid }) => sameId(uid, comment.uid))?.penSerial
  return [...new Set(comments.map(penOf))].flatMap(pen => {
    if (!pen) return []
    const lines = comments
      .filter(comment => penOf(comment) === pen)
      .map(({ lines, pageSerial }) => ({ coords: lines, pageSerial }))
    return { device_id: pen, remark_detail: { type: 'hw', remark: { lines } } }
  })
}
