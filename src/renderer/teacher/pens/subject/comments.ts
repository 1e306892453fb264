/** The teacher's comment strokes in the database. Every function rejects if the database fails. */
import type { PenRemark } from '@/shared/endpoints/pens'
import type { PenMember } from '@/shared/records/board'
import type { Id } from '@/shared/records/id'
import type { CommentLines } from '@/shared/records/pens'
import { lessonDB } from '../lesson-database'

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
  lessonDB.subjectComment.add({ ...page, penSerial: penSerials.at(-1)!, lines })

export const removeLastComment = (page: PageKey) =>
  lessonDB.transaction('rw', lessonDB.subjectComment, async () => {
    const last = await rowsOn(page).last()
    if (last) await lessonDB.subjectComment.delete(last.id)
  })

/**
 * All comments of a problem as the service takes them, by pen. It refuses them all if one names a pen that is in nobody's
 * name any more, so each names the pen that its student has now.
 */
export async function readRemarks(problemId: Id, students: PenMember[] = []): Promise<PenRemark[]> {
  const rows = await rowsOf(problemId).toArray()
  const penOf = ({ penSerial }: { penSerial: string }) =>
    students.find(({ penSerials }) => penSerials?.includes(penSerial))?.penSerial ?? penSerial
  return [...new Set(rows.map(penOf))].map(penSerial => {
    const lines = rows
      .filter(row => penOf(row) === penSerial)
      .map(row => ({ coords: row.lines, pageSerial: row.pageSerial }))
    return { device_id: penSerial, remark_detail: { type: 'hw', remark: { lines } } }
  })
}
