/*
 * Lets students find a group, join or create one, and settle whose answer counts for it. Choosing
 * happens in the separate `team` window, the rest on the question's page. What they do with an
 * answer is noted in `given` and `attached`, the memory shared with the area `answers`, so that
 * its expectations follow the button that was pressed.
 */
import fc from 'fast-check'
import type { Person } from '../../people/person'
import { wish } from '../../people/wishes'
import { action, type Action } from '../../story/area'
import { attached, given, pageOf, questionOn, slotOf } from '../answers/memory'

const who = fc.nat({ max: 1 })

/** The question whether to replace what somebody of the group has sent meanwhile. */
export const isOvertaken = ({ modal, textOf }: Person) => modal && textOf(modal).includes('已有人提交答案')

/** What leads to the groups from which students choose theirs. */
const choiceCard = (student: Person) =>
  student.find('.popup, .timeline-item:not([aria-current=true])', /自由分组/)

/** Members who answer for their group. Writing and sending are in the area `answers`. */
export const students: Action[] = [
  action({
    says: (n, { students }) => `${students[n]!.name} looks at the groups to choose from`,
    choice: who,
    weight: 40,
    // A choice that is open already isn't opened again, and a dialog has to be answered first.
    can: ({ students }, n) =>
      !students[n]!.modal && !students[n]!.in('team').sees && choiceCard(students[n]!),
    does: ({ students }, n) => students[n]!.click(choiceCard(students[n]!)!),
  }),
  action({
    says: ([n, button], { students }) => `${students[n]!.name} presses “${button}” at the groups`,
    choice: fc.tuple(who, fc.constantFrom('加入', '加入', '新建小组', '刷新')),
    weight: 200,
    can: ({ students }, [n, button]) => !students[n]!.modal && students[n]!.in('team').control(button),
    async does(lesson, [n, button]) {
      const student = lesson.students[n]!
      const page = student.in('team')
      page.press(button)
      if (button === '刷新') return
      // The client can't know of a group whose page was left before it answered.
      await lesson.world.pass(700)
      // An alert or a closed window also settles the wish, since joining may fail, for instance
      // with a message instead of a group.
      const isOut = () => page.find('[role=alert]')?.textContent || !page.sees
      wish(lesson, student, 'to be in a group', () => page.sees.includes('我的小组') || isOut())
    },
  }),
  action({
    says: ([n, answer], { students }) =>
      `${students[n]!.name} hears that the group has an answer, and presses ${answer}`,
    choice: fc.tuple(who, fc.constantFrom('提交', '提交', '取消')),
    weight: 300,
    can: ({ students }, [n]) => isOvertaken(students[n]!),
    does(lesson, [n, answer]) {
      const student = lesson.students[n]!
      // Looked up before the press, which may change the page.
      const question = questionOn(lesson, pageOf(student))
      student.press(answer)
      const own = given(lesson)
      // The newest entry is the one that the dialog is about. If this student has entries for the
      // question at 2 and 5, cancelling removes 5 and leaves 2, while confirming marks 5 as
      // replacing the group's answer.
      const last = own.findLast(one => one.student === student && one.question === question)
      if (!last) return
      if (answer === '提交') last.replaces = true
      else own.splice(own.indexOf(last), 1)
    },
  }),
  action({
    says: (n, { students }) => `${students[n]!.name} wants to change the group's answer`,
    choice: who,
    weight: 80,
    can: ({ students }, n) => pageOf(students[n]!) && students[n]!.control('修改答案'),
    async does(lesson, n) {
      const student = lesson.students[n]!
      student.press('修改答案')
      await lesson.world.pass(300)
      // It comes with its picture.
      const page = pageOf(student)
      // Page and question are read after the wait, when the form for writing may have replaced the
      // sent answer.
      const question = questionOn(lesson, page)
      const [picture] = /drawing\d+\.png/.exec(page?.querySelector('.picture-tile')?.innerHTML ?? '') ?? []
      // The picture's file name, such as drawing3.png, is noted as attached, as if the student had
      // just added it. Without a picture the memory stays as it is.
      if (question && picture) attached(lesson).set(slotOf(student, question), picture)
    },
  }),
]
