/*
 * Lets two simulated students find a question, fill it in with options, texts or a picture, and
 * send it. Choosing a picture notes its name in `attached`; `send` then reads the open page,
 * presses the button and adds to `given` what the student believes to have sent. Removing a
 * picture may have to correct that entry afterwards. Most actions go through `openPage`, so that
 * they stop while a dialog is open or the question is done or over. Another action makes the
 * picture storage fail for a while.
 */
import fc from 'fast-check'
import { deployment } from '@/shared/deployment'
import type { Person } from '../../people/person'
import { action } from '../../story/area'
import type { Lesson } from '../../story/lesson'
import { attached, endOf, given, margin, pageOf, questionOn, slotOf, textOn } from './memory'

const { host } = new URL(deployment.objectStorage.upload)

const who = fc.nat({ max: 1 })
/** Most send their answer at once. */
const sends = fc.constantFrom(true, true, false)

/**
 * The characters around the number keep page 1 from matching page 11. The card of the question
 * that is already open is left out.
 */
const cardOf = (student: Person, page: number) =>
  student.find('.timeline-item:not([aria-current=true])', new RegExp(`第${page}页.*未完成`))

/** The open question, unless a dialog covers it, or the student sees that it is too late or done. */
const openPage = (student: Person) =>
  student.modal || /已完成|时间结束|提交中/.test(student.find('[role=timer]')?.textContent ?? '')
    ? undefined
    : pageOf(student)

const pictureOn = (student: Person) => pageOf(student)?.querySelector('.picture-tile') ?? undefined

/** Sends the answer on the open page, and remembers it. */
async function send(lesson: Lesson, student: Person): Promise<void> {
  // Time passes before the page is looked at, and the page or its button may be gone by then. In
  // that case nothing is sent or remembered.
  await lesson.world.pass(600)
  const page = pageOf(student)
  if (!page || !student.control('提交答案')) return
  const question = questionOn(lesson, page)
  const at = lesson.world.clock.now()
  // `attached` may still hold the name of a picture that has been removed, so the name only counts
  // while a tile is on the page.
  const picture = question && pictureOn(student) && attached(lesson).get(slotOf(student, question))
  // Read before the press, since sending may change the page.
  const text = textOn(page)
  student.press('提交答案')
  // An answer to a question that can't be told from another isn't remembered, nor is an empty one.
  // To be surely in time it must be sent more than 2,000 ms before the end: with the end at
  // 30,000, 27,999 is in time and 28,000 isn't.
  if (question && (text || picture))
    given(lesson).push({ student, question, text, picture, at, inTime: at + margin < endOf(question) })
  await lesson.world.pass(300)
  // A blank is empty, or the student has no group and will answer alone.
  if (student.modal) await student.pressInTurn(/^确[认定]$/)
}

/**
 * Makes the writing action for one kind of page. `place` is the selector that the open page must
 * match, and `fields` is how many texts are drawn, one for each text area.
 */
const write = (texts: string[], fields: number, place: string) =>
  action({
    says: ([n, written, sends], { students }) =>
      `${students[n]!.name} writes “${written.join('”, “')}”${sends ? ' and sends it' : ''}`,
    choice: fc.tuple(
      who,
      fc.array(fc.constantFrom(...texts), { minLength: fields, maxLength: fields }),
      sends,
    ),
    weight: 120,
    can: ({ students }, [n]) =>
      openPage(students[n]!)?.matches(place) &&
      students[n]!.find('textarea:not([readonly])', undefined, openPage(students[n]!)),
    async does(lesson, [n, written, sends]) {
      const student = lesson.students[n]!
      // In the loop `place` is the index of a text area and hides the selector of the same name.
      // Texts beyond the number of areas go unused.
      const areas = pageOf(student)!.querySelectorAll('textarea')
      // A question of the library's has a single blank.
      for (const [place, area] of areas.entries()) student.type(written[place]!, area)
      if (sends) await send(lesson, student)
    },
  })

/** The students answer. */
export const replies = [
  action({
    says: (n, { students }) => `${students[n]!.name} opens the new question`,
    choice: who,
    weight: 200,
    can: ({ students }, n) => !students[n]!.modal && students[n]!.find('.popup', /新的课堂/),
    does: ({ students }, n) => students[n]!.click(students[n]!.find('.popup', /新的课堂/)!),
  }),
  action({
    says: (n, { students }) => `${students[n]!.name} unfolds the timeline`,
    choice: who,
    weight: 200,
    can: ({ students }, n) => students[n]!.control('展开'),
    does: ({ students }, n) => students[n]!.press('展开'),
  }),
  action({
    says: ([n, page], { students }) => `${students[n]!.name} opens the question of slide ${page}`,
    choice: fc.tuple(who, fc.integer({ min: 5, max: 11 })),
    weight: 100,
    can: ({ students }, [n, page]) => !students[n]!.modal && cardOf(students[n]!, page),
    does: ({ students }, [n, page]) => students[n]!.click(cardOf(students[n]!, page)!),
  }),
  action({
    says: ([n, options, sends], { students }) =>
      `${students[n]!.name} presses ${options.join(' and ')}${sends ? ' and sends it' : ''}`,
    choice: fc.tuple(who, fc.subarray([...'ABCD'], { minLength: 1, maxLength: 2 }), sends),
    weight: 100,
    // Only the first option is checked here, so `does` checks each one again before pressing it.
    can: ({ students }, [n, [option]]) => openPage(students[n]!) && students[n]!.control(option!),
    async does(lesson, [n, options, sends]) {
      const student = lesson.students[n]!
      // `subarray` keeps the order of the letters, so the presses run from A towards D.
      for (const option of options) if (student.control(option)) student.press(option)
      if (sends) await send(lesson, student)
    },
  }),
  action({
    says: (n, { students }) => `${students[n]!.name} opens the answer sheet`,
    choice: who,
    weight: 300,
    can: ({ students }, n) =>
      openPage(students[n]!) && students[n]!.control('作答') && !students[n]!.find('.side-panel'),
    does: ({ students }, n) => students[n]!.press('作答'),
  }),
  write(['0.5', '1/2', '2', ''], 2, '.blanks-page'),
  write(['秋千', '钟摆，回复力来自重力', '水面的浮标', ''], 1, '.subjective-page'),
  action({
    says: ([n, name, sends], { students }) =>
      `${students[n]!.name} adds the picture ${name}${sends ? ' and sends it' : ''}`,
    choice: fc.tuple(
      who,
      fc.nat({ max: 999 }).map(n => `drawing${n}.png`),
      sends,
    ),
    weight: 150,
    can: ({ students }, [n]) =>
      openPage(students[n]!) &&
      students[n]!.find('.add-picture input:not([disabled])', undefined, openPage(students[n]!)),
    async does(lesson, [n, name, sends]) {
      const student = lesson.students[n]!
      const question = questionOn(lesson, pageOf(student))
      // One name is kept per student and question, so a new picture replaces the former one. If
      // the question can't be identified, the picture is still chosen, but no name is noted.
      if (question) attached(lesson).set(slotOf(student, question), name)
      student.choosePicture(student.find('.add-picture input', undefined, pageOf(student))!, name)
      if (sends) await send(lesson, student)
    },
  }),
  action({
    says: seconds => `the storage takes no files for ${seconds} s`,
    choice: fc.integer({ min: 1, max: 40 }),
    weight: 3,
    does({ world }, seconds) {
      const { faults } = world.school.service
      // Limited to the storage's host, so that the lesson's other requests go on working.
      faults.add({ path: '/*', host, times: Infinity, status: 503 })
      world.clock.after(seconds * 1000, () => faults.clear())
    },
  }),
  action({
    says: (n, { students }) => `${students[n]!.name} removes the picture`,
    choice: who,
    weight: 30,
    can: ({ students }, n) =>
      !students[n]!.modal && pictureOn(students[n]!) && students[n]!.control('删除', pictureOn(students[n]!)),
    async does(lesson, n) {
      const student = lesson.students[n]!
      student.press('删除', pictureOn(student))
      await lesson.world.pass(700)
      const question = questionOn(lesson, pageOf(student))
      // The first press only asks, and the dialog's own button removes. If the question is
      // unknown, the dialog stays unconfirmed, since the memory couldn't be corrected.
      if (!question || !student.modal || !student.control('删除')) return
      student.press('删除')
      removePicture(lesson, student, question.id)
    },
  }),
  action({
    says: (n, { students }) => `${students[n]!.name} sends the answer`,
    choice: who,
    weight: 60,
    can({ students }, n) {
      const page = openPage(students[n]!)
      // A text or a picture is enough, but an empty page isn't sent.
      return page && (textOn(page) || page.querySelector('.picture-tile')) && students[n]!.control('提交答案')
    },
    does: (lesson, n) => send(lesson, lesson.students[n]!),
  }),
]

/** What has been sent and not arrived counts without it. */
function removePicture(lesson: Lesson, student: Person, questionId: string): void {
  const last = given(lesson).findLast(one => one.student === student && one.question.id === questionId)
  // Once the service has an answer from this student, the picture has gone with it, and the entry
  // stays as it is.
  if (!last || [...last.question.answers.values()].some(({ person }) => person.name === student.name)) return
  last.picture = undefined
  // A text with a picture becomes the text alone. An answer that was only a picture has nothing
  // left, so its entry goes.
  if (!last.text) given(lesson).splice(given(lesson).indexOf(last), 1)
}
