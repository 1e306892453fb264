/*
 * Leads the teacher from the list of papers through handing out, results and collecting. Handing
 * out and collecting each raise a dialog, whose answer is drawn beforehand and is sometimes to go
 * back. Only a confirmed answer creates a wish, and only a confirmed collection enters
 * `collected`, by which the rules tell whether a paper was allowed to end. Most steps wait while a
 * dialog is open.
 */
import fc from 'fast-check'
import type { Person } from '../../people/person'
import { wish } from '../../people/wishes'
import { action } from '../../story/area'
import { openShow } from '../shown/power-point'
import { collected, quizzesOf } from './memory'

/** The remote's confirm button, when it is held down. */
const holdConfirm = 'Ctrl+Shift+Alt+F9'

const card = (teacher: Person, name: RegExp) => teacher.find('.list-card', name)
/**
 * The dialog that asks for confirmation. While it is open, it comes before results and list.
 */
const question = (teacher: Person) => teacher.find('[role=alertdialog]')
const result = (teacher: Person) => teacher.find('.quiz-result')

/**
 * Three times in four the teacher confirms, otherwise the dialog is left without any effect to
 * wait for.
 */
const mostly = fc.constantFrom('确认', '确认', '确认', '返回')

export const teacher = [
  action({
    says: 'the teacher opens the papers with the remote',
    weight: 25,
    // The shortcut is tried from the start page only, with no dialog open and the computer awake.
    can: ({ teacher }) => teacher.route === '/teacher' && !teacher.modal && !teacher.computer.isAsleep,
    async does(lesson) {
      const { teacher, world } = lesson
      // Opening the show can fail, and the client may not be running, in which case nothing would
      // receive the shortcut.
      if (!(await openShow(lesson)) || !teacher.computer.isRunning) return
      teacher.computer.electron.press(holdConfirm)
      await world.pass(1000)
      await teacher.pressInTurn('发试卷')
    },
  }),
  action({
    says: ([title, answer]) => `the teacher hands out the paper ${title}, and presses ${answer}`,
    choice: fc.tuple(fc.constantFrom('力学随堂测验', '课堂反馈问卷', '牛顿运动定律', '动量与能量'), mostly),
    weight: 150,
    // The card's text has to say after the title that the paper is unpublished, so one that is
    // already out is not chosen again.
    can: ({ teacher }, [title]) => !question(teacher) && card(teacher, new RegExp(`${title}.*未发布`)),
    async does(lesson, [title, answer]) {
      const { teacher, world } = lesson
      teacher.click(card(teacher, new RegExp(`${title}.*未发布`))!)
      await world.pass(600)
      // After the pause the dialog may be missing or lack the drawn button. The action then ends
      // without a wish.
      if (!question(teacher) || !teacher.control(answer, question(teacher))) return
      teacher.press(answer, question(teacher))
      // Asks for the lesson's papers at each call, because the new one doesn't exist yet when the
      // wish is made.
      const isThere = () => quizzesOf(lesson).some(({ paper }) => paper.title === title)
      if (answer === '确认') wish(lesson, teacher, `the class to have ${title}`, isThere)
    },
  }),
  action({
    says: 'the teacher opens the folder of papers',
    weight: 50,
    can: ({ teacher }) => !question(teacher) && card(teacher, /单元测验/),
    does: ({ teacher }) => teacher.click(card(teacher, /单元测验/)!),
  }),
  action({
    says: 'the teacher looks at the results of a paper',
    weight: 150,
    // A card that ends in a time such as 09:41, or in the note that the paper was collected, has
    // results. Unpublished papers and folders don't match.
    can: ({ teacher }) => !question(teacher) && card(teacher, /\d\d:\d\d$|已收卷$/),
    does: ({ teacher }) => teacher.click(card(teacher, /\d\d:\d\d$|已收卷$/)!),
  }),
  action({
    says: answer => `the teacher wants to collect the paper, and presses ${answer}`,
    choice: mostly,
    weight: 15,
    can: ({ teacher }) => result(teacher) && !question(teacher) && teacher.control('收卷'),
    async does(lesson, answer) {
      const { teacher, world } = lesson
      // Found before the press, while the route still names the paper. The slash keeps an id from
      // matching the tail of a longer one.
      const quiz = quizzesOf(lesson).find(({ id }) => teacher.route.endsWith(`/${id}`))
      teacher.press('收卷')
      await world.pass(700)
      if (!question(teacher) || !teacher.control(answer, question(teacher))) return
      teacher.press(answer, question(teacher))
      if (answer !== '确认' || !quiz) return
      // No time passes between the confirming press and this line, so the rule against papers
      // ending by themselves can't run in between.
      collected(lesson).add(quiz)
      // Both sides have to follow: the service ends the paper, and the page takes its button away.
      wish(lesson, teacher, 'the paper to be collected', () => quiz.finishedAt && !teacher.control('收卷'))
    },
  }),
  action({
    says: 'the teacher sends the results to the class',
    weight: 20,
    can: ({ teacher }) => result(teacher) && teacher.control('发送全班', result(teacher)),
    does: ({ teacher }) => teacher.press('发送全班', result(teacher)),
  }),
  action({
    // The same labels can occur in dialog, results and list, so the button is sought only in the
    // foremost of them.
    says: button => `the teacher presses “${button}” at the papers`,
    choice: fc.constantFrom('关闭', '返回', '缩小', '放大'),
    weight: 20,
    can: ({ teacher }, button) => {
      const place = question(teacher) ?? result(teacher) ?? teacher.find('.paperlist')
      return place && teacher.control(button, place)
    },
    does({ teacher }, button) {
      // The order has to be the same as in `can`, or the press could go to a place where the
      // button was never looked for.
      teacher.press(button, question(teacher) ?? result(teacher) ?? teacher.find('.paperlist'))
    },
  }),
]
