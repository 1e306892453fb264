/*
 * Has the teacher draw lines on the students' papers with the pen tool, and checks that the stored
 * paper work holds exactly those lines. Every line is told apart by its height. The action notes
 * it in `comments` together with its question and the computer, and drops it again when it is
 * undone. Once the papers are closed, the rule compares the noted heights with the stored ones,
 * question by question.
 */
import fc from 'fast-check'
import { linesOn } from '../../page/canvas'
import { action, memory, type Action, type Rule } from '../../story/area'
import { isOnline, type Question } from './memory'
import { boardsOf, lastLine, papersOn, questionShown } from './written'

/** A line that the teacher has written on somebody's paper. */
interface Comment {
  question: Question
  height: number
  computer: unknown
}

/** Without those that were taken back. */
const comments = memory((): { all: Comment[]; count: number } => ({ all: [], count: 0 }))

/** The teacher comments on the answers. */
export const commenting: Action[] = [
  action({
    says: ([nth, isTakenBack]) =>
      `the teacher comments on paper ${nth + 1}${isTakenBack ? ', and takes that back' : ''}`,
    choice: fc.tuple(fc.nat({ max: 3 }), fc.constantFrom(false, false, true)),
    weight: 100,
    can: (lesson, [nth]) =>
      papersOn(lesson) && lesson.teacher.control('画笔') && boardsOf(lesson)[nth]?.querySelector('.pager'),
    async does(lesson, [nth, isTakenBack]) {
      const { teacher, world } = lesson
      const pen = teacher.control('画笔')!
      if (pen.getAttribute('aria-pressed') !== 'true') teacher.click(pen)
      await world.pass(500)
      // Looked up again after the wait, because the board that `can` found may have gone by now.
      const board = boardsOf(lesson)[nth]
      const question = questionShown(lesson)
      if (!board || !question) return
      const own = comments(lesson)
      // The first lines get 1501, 1502 and so on, the 80th gets 1500, and the 81st starts again at
      // 1501. None lies above `lastLine`, so `papersAreWhole` doesn't take them for students'
      // lines.
      const height = lastLine + (++own.count % 80)
      const canvas = board.querySelector<HTMLCanvasElement>('.strokes')!
      teacher.click(board)
      // However large the paper is shown, its lines are measured in its own pixels.
      await teacher.drawLine(canvas, height, 1)
      // A line that never got onto the canvas must not be noted, or the rule would expect it.
      if (!linesOn(canvas).has(height)) return
      const comment = { question, height, computer: teacher.computer }
      own.all.push(comment)
      await world.pass(500)
      // If there is no button to undo it, the line stays on the paper and so in the notes.
      if (!isTakenBack || !teacher.control('后退一步')) return
      teacher.press('后退一步')
      own.all.splice(own.all.indexOf(comment), 1)
    },
  }),
]

export const commentsArrive: Rule = {
  says: 'The students get what the teacher has written on their papers',
  broken(lesson) {
    const { teacher, world, record } = lesson
    if (papersOn(lesson) || !teacher.isTeaching || !isOnline(lesson)) return undefined
    const { all } = comments(lesson)
    for (const question of new Set(all.map(one => one.question))) {
      const own = all.filter(one => one.question === question)
      // They are kept on the computer on which they were written.
      if (own.some(({ computer }) => computer !== teacher.computer)) continue
      const { remarks = [] } = world.school.code.pens.paperWorkOf(record).get(question.id) ?? {}
      const lines = remarks.flatMap(({ remark_detail }) => remark_detail.remark.lines)
      const there = lines.map(({ coords }) => coords.coords[0]!.y).sort()
      const expected = own.map(({ height }) => height).sort()
      if (`${there}` !== `${expected}`)
        return `${expected.join(', ') || 'nothing'} was written, and ${there.join(', ') || 'nothing'} is there`
    }
    return undefined
  },
}
