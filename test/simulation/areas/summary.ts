/*
 * Has the teacher speak to the companion and open, update and close the summary, and checks that
 * the mind map names what was said. Each opening or update notes in `summed` the speech tasks that
 * the summary should draw on. The rule later reads the sentences of those tasks, so the note has
 * to be taken at the moment of the click.
 */
import fc from 'fast-check'
import type { Person } from '../people/person'
import { wish } from '../people/wishes'
import { action, memory, type Area } from '../story/area'
import type { Lesson } from '../story/lesson'

/**
 * The rule looks for these words in running text, so none may be part of another or of the
 * sentence spoken around them.
 */
const subjects = ['动量', '碰撞', '简谐运动', '能量']

const tasksOf = ({ world, record }: Lesson) => world.school.code.speech.speechTasksOf(record)

/** What the companion listens to. */
const listening = (lesson: Lesson) =>
  tasksOf(lesson).findLast(({ stoppedAt, sockets }) => stoppedAt === undefined && sockets.size > 0)

/** What the summary on the screen is made of. The companion may be closed later, and only the next one has its last words. */
const summed = memory(() => ({ tasks: [] as ReturnType<typeof tasksOf> }))

/**
 * Leaves out the task that is still listening.
 */
const noteOpened = (lesson: Lesson) =>
  (summed(lesson).tasks = tasksOf(lesson).filter(({ stoppedAt }) => stoppedAt !== undefined))

const page = (teacher: Person) => (teacher.route === '/summary' ? teacher.find('.summary-page') : undefined)
const entry = (teacher: Person) => teacher.find('.lecture-float-layer .entry', /课堂总结|查看总结/)

/** The lesson's summary, which the companion makes of what it has heard. The area `chats` turns it on. */
export const summary: Area = {
  actions: [
    action({
      says: subject => `the teacher explains ${subject}`,
      choice: fc.constantFrom(...subjects),
      weight: 40,
      can: listening,
      // `can` has found a running task, hence the `!`. The words go to the last such task.
      does: (lesson, subject) => listening(lesson)!.speaker.say(`${subject}是这节课的重点。`, 1),
    }),
    action({
      says: 'the teacher wants a summary',
      weight: 40,
      can: ({ teacher }) => !page(teacher) && entry(teacher),
      does(lesson) {
        // Noted before the click, so that a task which stops afterwards isn't expected in this
        // summary.
        noteOpened(lesson)
        lesson.teacher.click(entry(lesson.teacher)!)
      },
    }),
    action({
      says: 'the teacher looks at the summary that is ready',
      weight: 100,
      can: ({ teacher }) => teacher.control('查看', teacher.find('.summary-tip')),
      does(lesson) {
        const { teacher } = lesson
        noteOpened(lesson)
        teacher.press('查看', teacher.find('.summary-tip'))
        // Leaving the page fulfils the wish too, as nobody waits for the map any longer.
        wish(lesson, teacher, 'to see the summary', () => !page(teacher) || teacher.find('.mindmap'))
      },
    }),
    action({
      says: button => `the teacher presses “${button}” at the summary`,
      choice: fc.constantFrom('更新', '发送到全班', '关闭'),
      weight: 50,
      can: ({ teacher }, button) => page(teacher) && teacher.control(button, page(teacher)),
      does(lesson, button) {
        // An update also takes the running task, which begins to count in the rule once it has
        // stopped. The copy keeps out tasks that are added later.
        if (button === '更新') summed(lesson).tasks = [...tasksOf(lesson)]
        lesson.teacher.press(button, page(lesson.teacher))
      },
    }),
  ],
  rules: [
    {
      says: 'The summary has all that the companion has heard until it was made',
      broken(lesson) {
        const { teacher } = lesson
        const map = teacher.find('.mindmap', undefined, page(teacher))
        // Without a map on the page there is nothing to compare yet.
        if (!page(teacher) || !map) return undefined
        const seen = map.textContent
        const heard = summed(lesson)
          .tasks.filter(({ stoppedAt }) => stoppedAt !== undefined)
          .flatMap(({ sentences }) => [...sentences.values()])
        // If “动量是这节课的重点。” was heard and the map lacks 动量, this yields 动量.
        const missing = subjects.find(one => heard.some(text => text.includes(one)) && !seen.includes(one))
        return missing && `${missing} is not in “${seen}”`
      },
    },
  ],
}
