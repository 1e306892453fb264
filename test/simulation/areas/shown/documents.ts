import fc from 'fast-check'
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { wish } from '../../people/wishes'
import { action, type Action } from '../../story/area'
import type { Lesson } from '../../story/lesson'
import { runningShows } from './power-point'
import {
  exerciseTitle,
  fullSlide,
  lessonPage,
  notePlace,
  places,
  slideShown,
  titleShown,
  waitingTitle,
  windowView,
  wishes,
} from './seen'

const decks = [
  { title: '机械振动与简谐运动' },
  { title: '唐诗赏析：登鹳雀楼', folder: '语文' },
  { title: 'The Water Cycle', folder: 'Earth Science' },
]

/** The folder tells how long its drive takes to open them. */
const files = ['桌面/讲义.pdf', '桌面/习题.pdf', 'U盘 15 s/实验报告.pdf', '桌面/damaged.pdf']
const presentations = ['桌面/阻尼振动.pptx', 'U盘 15 s/受迫振动.pptx']

const wishFor = ({ teacher, world }: Lesson, title: string) => ({
  ...{ title, since: world.clock.now(), lessonPage: lessonPage(teacher) },
})

export function want(lesson: Lesson, title = ''): void {
  const wanted = !title || title.includes('damaged') ? undefined : wishFor(lesson, title)
  wishes(lesson).wanted = wanted
  if (wanted) wishes(lesson).all.set(title, wanted)
}

/** After an exercise the teacher looks where the document is. */
async function wantBack(lesson: Lesson, title: string): Promise<void> {
  want(lesson, title)
  await lesson.world.pass(4000)
  const slide = slideShown(lesson.teacher)
  const place = places(lesson).get(title)
  wish(lesson, lesson.teacher, `${title} on ${place} again`, () => !place || !slide || slide === place, 0)
}

/** Picks a file in the system's dialog. None opens while another file has time to open. */
async function openFile({ teacher }: Lesson, file: string): Promise<boolean> {
  const { computer } = teacher
  const path = join(computer.options.folder, file)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, file)
  computer.chosenFile = path
  await teacher.pressInTurn('课件', /^本地课件/)
  // Before the first file, its kinds are explained.
  await teacher.pressInTurn('我知道了')
  return computer.chosenFile === undefined
}

/** Decks, PDFs and the exercise on paper: what the client shows itself. */
export const documentActions: Action[] = [
  action({
    says: ({ title }) => `the teacher opens the deck “${title}”`,
    choice: fc.constantFrom(...decks),
    weight: 15,
    can: ({ teacher }) => teacher.control('课件'),
    async does(lesson, { title, folder }) {
      const { teacher, world } = lesson
      if (!(await teacher.pressInTurn('课件', /^课件库/))) return
      const opened = folder && teacher.control(folder)
      if (opened) {
        teacher.doubleClick(opened)
        await world.pass(1500)
      }
      // A file that was chosen before may open now, and closes the library.
      const library = (await teacher.pressInTurn(title)) && teacher.find('.collection-dialog')
      if (!library) return
      teacher.press('确定', library)
      want(lesson, title)
    },
  }),
  action({
    says: file => `the teacher opens the file “${file}”`,
    choice: fc.constantFrom(...files),
    weight: 15,
    can: ({ teacher }) => teacher.control('课件'),
    async does(lesson, file) {
      if (!(await openFile(lesson, file))) return
      const title = file.split('/')[1]!
      // Chosen again, it begins anew. While it opens, nobody sees which of the two is shown.
      want(lesson, title === titleShown(lesson) ? undefined : title)
      places(lesson).delete(title)
    },
  }),
  action({
    says: file => `the teacher opens the file “${file}”`,
    choice: fc.constantFrom(...presentations),
    weight: 10,
    can: ({ teacher }) => teacher.control('课件'),
    async does(lesson, file) {
      if (await openFile(lesson, file)) want(lesson, file.split('/')[1]!.replace('.pptx', ''))
    },
  }),
  action({
    says: 'the teacher starts the show',
    weight: 100,
    can: ({ teacher }) => teacher.route === '/teacher' && teacher.control(/^(开始|继续)上课$/),
    does(lesson) {
      want(lesson, waitingTitle(lesson.teacher))
      lesson.teacher.press(/^(开始|继续)上课$/)
    },
  }),
  action({
    says: 'the teacher shows the document in full screen',
    weight: 40,
    can: ({ teacher }) => windowView(teacher) && teacher.control('全屏放映', teacher.find('.view-header')),
    does(lesson) {
      want(lesson, windowView(lesson.teacher)!.title)
      lesson.teacher.press('全屏放映', lesson.teacher.find('.view-header'))
    },
  }),
  action({
    says: 'the teacher closes the document',
    weight: 8,
    can: ({ teacher }) => windowView(teacher) && teacher.control('关闭', teacher.find('.view-header')),
    does(lesson) {
      lesson.teacher.press('关闭', lesson.teacher.find('.view-header'))
      wishes(lesson).wanted = undefined
    },
  }),
  action({
    says: ([key, times]) => `the teacher presses ${key} ${times} times`,
    choice: fc.tuple(
      fc.constantFrom('ArrowRight' as const, 'ArrowRight' as const, 'ArrowLeft' as const),
      fc.integer({ min: 1, max: 9 }),
    ),
    weight: 80,
    can: ({ teacher }) => fullSlide(teacher),
    async does(lesson, [key, times]) {
      for (let n = 0; n < times; n++) {
        notePlace(lesson)
        lesson.teacher.key(key)
        await lesson.world.pass(400)
        notePlace(lesson)
      }
    },
  }),
  action({
    says: 'the teacher presses Escape',
    weight: 10,
    can: ({ teacher }) => fullSlide(teacher),
    does: ({ teacher }) => teacher.key('Escape'),
  }),
  action({
    says: 'the teacher begins an exercise on paper',
    weight: 20,
    can: ({ teacher, record }) => record.digitalPen && teacher.control('课堂互动'),
    async does(lesson) {
      // A cloud document stays closed: only its own page can open one. The class may still see what another computer showed.
      const { teacher } = lesson
      const isHere = slideShown(teacher) ?? waitingTitle(teacher) ?? runningShows(teacher)[0]
      const before = isHere && !teacher.find('.lesson-wps') ? titleShown(lesson) : undefined
      if (!(await lesson.teacher.pressInTurn('课堂互动', exerciseTitle))) return
      // What was still opening doesn't come any more.
      if (before !== exerciseTitle)
        wishes(lesson).beforeExercise = before ? wishFor(lesson, before) : undefined
      want(lesson, exerciseTitle)
    },
  }),
  action({
    says: 'the teacher ends the exercise',
    weight: 100,
    can: ({ teacher }) => teacher.control('结束练习'),
    async does(lesson) {
      lesson.teacher.press('结束练习')
      const { wanted, beforeExercise: before } = wishes(lesson)
      // What has been chosen meanwhile takes its place.
      if (wanted?.title !== exerciseTitle) return
      wishes(lesson).wanted = undefined
      if (before && before.lessonPage === lessonPage(lesson.teacher)) await wantBack(lesson, before.title)
    },
  }),
]
