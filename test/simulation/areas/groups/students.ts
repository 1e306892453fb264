import fc from 'fast-check'
import type { Person } from '../../people/person'
import { action, type Action } from '../../story/area'
import { attached, given, pageOf, questionOn, slotOf } from '../answers/memory'

const who = fc.nat({ max: 1 })

/** The question whether to replace what somebody of the group has sent meanwhile. */
export const isOvertaken = ({ modal, textOf }: Person) => modal && textOf(modal).includes('已有人提交答案')

/** Members who answer for their group. Writing and sending are in the area `answers`. */
export const students: Action[] = [
  action({
    says: ([n, answer], { students }) =>
      `${students[n]!.name} hears that the group has an answer, and presses ${answer}`,
    choice: fc.tuple(who, fc.constantFrom('提交', '提交', '取消')),
    weight: 300,
    can: ({ students }, [n]) => isOvertaken(students[n]!),
    does(lesson, [n, answer]) {
      const student = lesson.students[n]!
      const question = questionOn(lesson, pageOf(student))
      student.press(answer)
      const own = given(lesson)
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
      const question = questionOn(lesson, page)
      const [picture] = /drawing\d+\.png/.exec(page?.querySelector('.picture-tile')?.innerHTML ?? '') ?? []
      if (question && picture) attached(lesson).set(slotOf(student, question), picture)
    },
  }),
]
