/*
 * Has two students write posts, some with pictures, and send them over good and bad lines, while
 * the teacher looks through them, shares them and makes a word cloud. `written` holds what each
 * student believes to have sent. It is filled when a post is written and corrected when it is
 * sent, with the form's text as the link between the two. The rules hold this against the
 * service's record, and the record against the teacher's wall.
 */
import fc from 'fast-check'
import type { Person } from '../../people/person'
import { action, memory, type Area } from '../../story/area'
import type { Lesson } from '../../story/lesson'
import { happen, moments } from './bad-moment'

interface Written {
  author: string
  text: string
  hasPicture: boolean
  /** The form was emptied. */
  isSent: boolean
}

/** What students have written, as they remember it. No two are the same. */
const written = memory((): Written[] => [])

const who = fc.nat({ max: 1 })
const field = (person: Person) => person.find<HTMLTextAreaElement>('.send-tougao textarea')
/** What is in the form, unless the student still sits in the lesson before this one. */
const draftOf = (lesson: Lesson, student: Person) =>
  written(lesson).find(({ author, text }) => author === student.name && text === field(student)?.value)
/**
 * Away from the wall there are no cards, so an index into the result gives undefined and the
 * actions that need a card can't run.
 */
const cards = (teacher: Person) =>
  teacher.route === '/contributions' ? [...teacher.find('.screen-page')!.querySelectorAll('.post-card')] : []
const recordOf = ({ world, record }: Lesson) => world.school.code.posts.postsOf(record)

export const posts: Area = {
  actions: [
    action({
      says: (n, { students }) => `${students[n]!.name} opens the posts`,
      choice: who,
      weight: 10,
      can: ({ students }, n) => !field(students[n]!) && students[n]!.control('更多'),
      does: ({ students }, n) => students[n]!.pressInTurn('更多', '投稿'),
    }),
    action({
      says: ([n, addsPicture], { students }) =>
        `${students[n]!.name} writes a post${addsPicture ? ' with a picture' : ''}`,
      choice: fc.tuple(who, fc.boolean()),
      weight: 10,
      // An unsent draft keeps the student from writing another. A closed form has no value at all
      // and fails this test too.
      can: ({ students }, [n]) => field(students[n]!)?.value === '',
      does(lesson, [n, addsPicture]) {
        const student = lesson.students[n]!
        // The wall is searched for this text within longer ones. As the number stands between 第
        // and 篇, 第1篇投稿 isn't found in 第11篇投稿.
        const text = `第${written(lesson).length + 1}篇投稿`
        // The picture is noted when the post is sent, not here, since it may not last until then.
        written(lesson).push({ author: student.name, text, hasPicture: false, isSent: false })
        student.type(text, field(student)!)
        if (addsPicture) student.choosePicture(student.find('.send-tougao .add-picture input')!)
      },
    }),
    action({
      says: ([n, { line }], { students }) =>
        `${students[n]!.name} sends “${field(students[n]!)!.value}” over a ${line} line`,
      choice: fc.tuple(who, moments),
      weight: 150,
      can: (lesson, [n]) => draftOf(lesson, lesson.students[n]!) && lesson.students[n]!.control('确认发送'),
      async does(lesson, [n, moment]) {
        const student = lesson.students[n]!
        // Has to come before the press: the draft is found by the text in the form, which is gone
        // after a success.
        const sent = draftOf(lesson, student)!
        // One that had not been uploaded is gone after a crash, which the student sees.
        sent.hasPicture = Boolean(student.find('.send-tougao .picture-tile'))
        happen(student, moment)
        student.press('确认发送')
        await lesson.world.pass(1000)
        // A form that has disappeared gives undefined, not an empty text, so the post isn't taken
        // as sent.
        sent.isSent = field(student)?.value === ''
      },
    }),
    action({
      says: ([n, seconds], { students }) =>
        `${students[n]!.name} sends “${field(students[n]!)!.value}” again and again, as no reply comes for ${seconds} s`,
      choice: fc.tuple(who, fc.integer({ min: 100, max: 300 })),
      weight: 25,
      can: (lesson, [n]) => draftOf(lesson, lesson.students[n]!) && lesson.students[n]!.control('确认发送'),
      async does(lesson, [n, seconds]) {
        const { students, world } = lesson
        const student = students[n]!
        const sent = draftOf(lesson, student)!
        sent.hasPicture = Boolean(student.find('.send-tougao .picture-tile'))
        // If the line is bad already, `happen` leaves it so, and the presses below go over that
        // line for as long as it lasts.
        happen(student, { line: 'one-way', seconds })
        // Each round takes 5 s, so 100 s allow 20 presses at most. The loop ends early when the
        // form is emptied or closed.
        for (let waited = 0; waited < seconds && field(student)?.value; waited += 5) {
          // The button may be out of reach for a while. Such a round just waits.
          if (student.control('确认发送')) student.press('确认发送')
          await world.pass(5000)
        }
        sent.isSent = field(student)?.value === ''
      },
    }),
    action({
      says: 'the teacher opens the posts',
      weight: 15,
      can: ({ teacher }) => teacher.route !== '/contributions' && teacher.control('课堂互动'),
      does: ({ teacher }) => teacher.pressInTurn('课堂互动', '投稿'),
    }),
    action({
      says: (n, { teacher }) => `the teacher chooses ${cards(teacher)[n]!.querySelector('p')!.textContent}`,
      choice: fc.nat({ max: 5 }),
      weight: 50,
      // A number beyond the last card gives undefined, which rules the action out.
      can: ({ teacher }, n) => cards(teacher)[n],
      does: ({ teacher }, n) => teacher.click(cards(teacher)[n]!),
    }),
    action({
      says: 'the teacher sends the post to the class',
      weight: 60,
      can: ({ teacher }) => teacher.route.startsWith('/contribution/') && teacher.control('发送全班'),
      does: ({ teacher }) => teacher.pressInTurn('发送全班', '确认'),
    }),
    action({
      says: button => `the teacher turns to the ${button}`,
      choice: fc.constantFrom('下一个', '上一个'),
      weight: 30,
      can: ({ teacher }, button) => teacher.control(button),
      does: ({ teacher }, button) => teacher.press(button),
    }),
    action({
      says: 'the teacher makes a word cloud',
      weight: 20,
      can: ({ teacher }) => teacher.control('生成词云'),
      does: ({ teacher }) => teacher.press('生成词云'),
    }),
    action({
      says: 'the teacher sends the word cloud to the class',
      weight: 50,
      can: ({ teacher }) => teacher.route === '/wordcloud' && teacher.control('发送全班'),
      does: ({ teacher }) => teacher.press('发送全班'),
    }),
    action({
      says: 'the teacher closes the page',
      weight: 40,
      can: ({ teacher }) => teacher.find('.screen-page .close'),
      does: ({ teacher }) => teacher.click(teacher.find('.screen-page .close')!),
    }),
  ],
  rules: [
    {
      says: 'Every post that a student has sent is there once, with its author and picture',
      // Unlike a danmu, a post may not be there twice even if it was sent many times. An unsent
      // one may be missing, but if it is there after a lost reply, its author and picture must be
      // right as well.
      broken(lesson) {
        const there = recordOf(lesson)
        const bad = written(lesson).find(({ author, text, hasPicture, isSent }) => {
          const found = there.filter(({ content }) => content === text)
          if (found.length === 0) return isSent
          return (
            found.length > 1 || found[0]!.author.name !== author || Boolean(found[0]!.picture) !== hasPicture
          )
        })
        return bad && `${JSON.stringify(bad)} is not so among ${there.map(({ content }) => content)}`
      },
    },
    {
      says: 'The wall has every post once, with its author',
      broken(lesson) {
        const { teacher } = lesson
        if (teacher.route !== '/contributions') return undefined
        const seen = cards(teacher).map(card => card.textContent!)
        // With 25 posts and 20 cards, the first 20 are expected; with 23 cards, the first 23; with
        // 3 posts, all 3. The order counts, since card n must show post n.
        const expected = recordOf(lesson).slice(0, Math.max(seen.length, 20))
        const isSame = expected.every(
          ({ content, author }, n) => seen[n]?.includes(content) && seen[n].includes(author.name),
        )
        // The lengths are compared too, because surplus cards would escape a check that goes
        // through the expected posts.
        return (
          (seen.length !== expected.length || !isSame) &&
          `${seen} instead of ${expected.map(({ content }) => content)}`
        )
      },
    },
  ],
}
