/*
 * Lets the teacher open the view of the papers, move about in it and close it. Opening requires
 * that the view isn't there yet, and everything else requires that it is. Nothing is remembered or
 * checked here: the rules `papersAreWhole` and `commentsArrive` judge what these steps lead to.
 */
import fc from 'fast-check'
import { action, type Action } from '../../story/area'
import { hasPens, who, writersOf } from './memory'
import { openWritten, papersOn } from './written'

/** The teacher looks through the papers. */
export const teacher: Action[] = [
  action({
    says: 'the teacher looks at the papers',
    weight: 60,
    can: lesson =>
      hasPens(lesson) && !papersOn(lesson) && openWritten(lesson) && lesson.teacher.control('作答情况'),
    does: ({ teacher }) => teacher.press('作答情况'),
  }),
  action({
    says: (n, lesson) => `the teacher looks at the paper of ${writersOf(lesson)[n]?.name}`,
    choice: who,
    weight: 100,
    // `who` goes up to 2, but the lesson may have fewer writers, so the entry is checked before
    // its name is read.
    can: (lesson, n) =>
      papersOn(lesson) && writersOf(lesson)[n] && lesson.teacher.control(writersOf(lesson)[n]!.name),
    does: (lesson, n) => lesson.teacher.press(writersOf(lesson)[n]!.name),
  }),
  action({
    says: layout => `the teacher looks at ${layout} papers`,
    choice: fc.constantFrom('单人', '1X2', '2X2', '3X3'),
    weight: 20,
    can: papersOn,
    does: ({ teacher }, layout) => teacher.pressInTurn('页面布局', layout),
  }),
  action({
    says: page => `the teacher turns the paper to page ${page}`,
    choice: fc.constantFrom(1, 2),
    weight: 60,
    // Offered only if the pager shows that number, which `does` relies on when it clicks.
    can: (lesson, page) => papersOn(lesson) && lesson.teacher.find('.pager .number', String(page)),
    does: ({ teacher }, page) => teacher.click(teacher.find('.pager .number', String(page))!),
  }),
  action({
    says: 'the teacher closes the papers',
    weight: 25,
    can: lesson => papersOn(lesson) && lesson.teacher.control('退出'),
    does: ({ teacher }) => teacher.press('退出'),
  }),
]
