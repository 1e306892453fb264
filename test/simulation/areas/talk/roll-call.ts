import fc from 'fast-check'
import { Phone, type PhoneButton } from '../../people/phone'
import type { Person } from '../../people/person'
import { action, memory, type Area } from '../../story/area'
import { seeded } from '../../story/lesson'
import { asker } from '../colleague'

export const phones = memory(() => ({
  /** The teacher's own, once it is in the lesson. */
  phone: undefined as Phone | undefined,
  /** What was last pressed on it may not have reached the computer. */
  isUnheard: false,
}))

const frame = (teacher: Person) => teacher.find('.rollcall')

/** As the phones would show it. */
function rollCallOf(teacher: Person, onPhone: string): string {
  const shown = frame(teacher)
  if (!shown) return 'none'
  if (teacher.control('暂停', shown)) return 'rolling'
  if (!teacher.control('继续点名', shown)) return 'open'
  return shown.textContent!.includes(onPhone) ? onPhone : 'somebody else'
}

export const rollCall: Area = {
  actions: [
    action({
      says: 'the teacher opens the lesson on the phone too',
      weight: 15,
      // A phone isn't told of a roll call that runs already.
      can: lesson =>
        lesson.record.endedAt === undefined &&
        !phones(lesson).phone &&
        // She sees nothing of one while the computer sleeps.
        lesson.teacher.isTeaching &&
        !frame(lesson.teacher),
      async does(lesson) {
        phones(lesson).phone = await Phone.enter(lesson.world, seeded.teacher, lesson.record.inviteCode)
      },
    }),
    action({
      says: 'the teacher opens the roll call',
      weight: 15,
      can: ({ teacher }) => teacher.control('课堂互动') && !frame(teacher),
      does: ({ teacher }) => teacher.pressInTurn('课堂互动', '随机点名'),
    }),
    action({
      says: seconds => `the teacher calls somebody within ${seconds} s`,
      choice: fc.integer({ min: 1, max: 9 }),
      weight: 100,
      can: ({ teacher }) => teacher.control(/^(开始|继续点名)$/, frame(teacher)),
      async does({ teacher, world }, seconds) {
        teacher.press(/^(开始|继续点名)$/, frame(teacher))
        await world.pass(seconds * 1000)
        if (teacher.control('暂停', frame(teacher))) teacher.press('暂停', frame(teacher))
      },
    }),
    action({
      says: 'the teacher stops the roll call',
      weight: 300,
      can: ({ teacher }) => teacher.control('暂停', frame(teacher)),
      does: ({ teacher }) => teacher.press('暂停', frame(teacher)),
    }),
    action({
      says: name => `the teacher chooses ${name}`,
      choice: fc.constantFrom('旋转星球', '翻转卡牌', '经典点名', '全班学生', '已签到学生', '最小化', '全屏'),
      weight: 15,
      can: ({ teacher }, name) => teacher.control(name, frame(teacher)),
      does: ({ teacher }, name) => teacher.press(name, frame(teacher)),
    }),
    action({
      says: 'the teacher closes the roll call',
      weight: 20,
      can: ({ teacher }) => frame(teacher),
      does: ({ teacher }) => teacher.press('关闭', frame(teacher)),
    }),
    action({
      says: button => `the teacher presses “${button}” on the phone`,
      choice: fc.constantFrom<PhoneButton[]>('随机点名', '开始', '暂停', '关闭'),
      weight: 15,
      can: (lesson, button) => phones(lesson).phone?.control(button),
      does(lesson, button) {
        const { line } = lesson.teacher.computer
        // So long after an outage it is connected again.
        phones(lesson).isUnheard = line.state !== 'good' || lesson.world.clock.now() - line.since < 120_000
        phones(lesson).phone!.press(button)
      },
    }),
  ],
  rules: [
    {
      says: 'The phones show the roll call as the teacher sees it',
      broken(lesson) {
        const { teacher } = lesson
        const { phone, isUnheard } = phones(lesson)
        // Until a colleague's request for the lesson is answered, either may have the roll call.
        if (!phone || !teacher.isTeaching || asker(teacher)) return undefined
        // In an empty class the phone still has its buttons, and nobody is there to be called.
        if (frame(teacher)?.textContent!.includes('没有学生')) return undefined
        const seen = rollCallOf(teacher, phone.rollCall)
        // It was closed on the phone alone, which isn't told again who was called.
        if (isUnheard && seen === 'somebody else' && phone.rollCall === 'none') return undefined
        return seen !== phone.rollCall && `the teacher sees ${seen}, the phone shows ${phone.rollCall}`
      },
    },
  ],
}
