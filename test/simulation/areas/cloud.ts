/*
 * Plays a teacher who picks, edits, shows and closes documents of a cloud service inside the
 * lesson's page, and checks that the class gets the same slides. Slides are compared by their ids
 * in the document, which the editor gives in its elements and the class's pictures carry in their
 * addresses. As a picture's id doesn't change with its content, the pictures from before a change
 * of title are remembered and refused afterwards. Most actions that touch the document first drop
 * what the area `shown` expects, since its notes would no longer fit.
 */
import fc from 'fast-check'
import type { Person } from '../people/person'
import { wish } from '../people/wishes'
import { action, memory, type Area } from '../story/area'
import type { Lesson } from '../story/lesson'
import { want } from './shown/documents'
import { fullSlide, isAtBoard, places, titleShown, waitingTitle, windowView } from './shown/seen'

/** The document service's page, in the lesson's. */
const cloud = (teacher: Person) => teacher.in('cloud-document')
/**
 * Undefined while no document is open, which many conditions here use as their test.
 */
const editor = (teacher: Person) => cloud(teacher).find('.editor')
const isPicking = (teacher: Person) => cloud(teacher).find('.picker')

/** Who edits waits until the document is there. */
const isReady = (teacher: Person) => !teacher.sees.includes('准备中')

/** The slides' ids in the document, as its editor shows them. A show has only the current slide. */
function slidesIn(teacher: Person): string[] | undefined {
  // An empty list becomes undefined as well, so the rule about the whole document is silent when
  // there are no small pictures to compare with.
  const list = editor(teacher)?.querySelectorAll<HTMLImageElement>('li img')
  return list?.length ? [...list].map(({ dataset }) => dataset['id']!) : undefined
}

/**
 * Computed anew at each call, so a caller sees the presentations as they are at that moment.
 */
const presentationsOf = ({ world, record }: Lesson) => [
  ...world.school.code.presentations.presentationsOf(record).values(),
]

type Presentation = ReturnType<typeof presentationsOf>[number]

/** The document's ids of the slides that the class has. A picture that the client has made doesn't tell. */
const idIn = (cover = '') => /\/wps\/\d+\/(\d+)-/.exec(cover)?.[1]

/** The pictures that slides had before they were changed, by their ids in the document. */
const outdatedPictures = memory(() => new Map<string, Set<string | undefined>>())

/** What the area `shown` expects of other documents no longer holds: these are also turned and changed in their own page. */
function forget(lesson: Lesson): void {
  // Called without a document, this takes back the present expectation; the places noted for the
  // slides go with it.
  want(lesson)
  places(lesson).clear()
}

/** Something that is done with the open document, also by somebody else during the show. */
const edit = (button: string, weight: number) =>
  action({
    says: times => `the cloud document changes: ${button}${times > 1 ? ' twice at once' : ''}`,
    choice: fc.constantFrom(1, 1, 1, 2),
    weight,
    // The button is looked for inside the editor, so that one of the same name elsewhere in the
    // page doesn't count.
    can: ({ teacher }) =>
      isReady(teacher) && !isPicking(teacher) && cloud(teacher).control(button, editor(teacher)),
    does(lesson, times) {
      const { teacher } = lesson
      forget(lesson)
      // Two presses follow each other without any time between them, so the second comes before
      // the first can have been dealt with in simulated time.
      for (let n = 0; n < times; n++) cloud(teacher).press(button, editor(teacher))
    },
  })

/** A button of the page with which it begins. */
const press = (button: string, weight: number) =>
  action({
    says: `the teacher presses “${button}” at the cloud documents`,
    weight,
    can: ({ teacher }) => cloud(teacher).control(button),
    does: ({ teacher }) => cloud(teacher).press(button),
  })

/** Documents of the cloud service, which its own page opens, shows and edits. */
export const cloudDocuments: Area = {
  actions: [
    action({
      says: 'the teacher opens the cloud documents',
      weight: 25,
      can: ({ teacher }) => teacher.control('课件') && !isPicking(teacher),
      does: ({ teacher }) => teacher.pressInTurn('课件', /^金山文档/),
    }),
    press('开始使用', 300),
    press('授权并登录', 300),
    press('暂不使用', 10),
    press('取消', 20),
    action({
      says: file => `the teacher chooses “${file}” in the cloud`,
      choice: fc.constantFrom('光的干涉', '光的干涉', '期末复习', '平时成绩'),
      weight: 200,
      // A pattern, because the entry in the picker may have more text than the name.
      can: ({ teacher }, file) => isPicking(teacher) && cloud(teacher).control(new RegExp(file)),
      does(lesson, file) {
        const { teacher } = lesson
        cloud(teacher).press(new RegExp(file))
        // For this file no document is expected to open, so the earlier expectations stay and no
        // wish is made.
        if (file === '平时成绩') return
        forget(lesson)
        const isThere = () => titleShown(lesson) === file
        // The wish is also settled when there is no editor, as after the document was closed;
        // otherwise it would wait for a title that can't come.
        wish(lesson, teacher, `the cloud document ${file}`, () => isThere() || !editor(teacher))
      },
    }),
    action({
      says: 'the teacher starts the show of the cloud document',
      weight: 100,
      // Its button is covered while another page lies over the lesson's.
      can: ({ teacher }) =>
        editor(teacher) && teacher.route === '/teacher' && teacher.control(/^((开始|继续)上课|全屏放映)$/),
      does(lesson) {
        const { teacher } = lesson
        forget(lesson)
        teacher.press(/^((开始|继续)上课|全屏放映)$/)
        // As above, a document that has been closed no longer owes a show.
        wish(lesson, teacher, 'the show of the cloud document', () => fullSlide(teacher) || !editor(teacher))
      },
    }),
    action({
      says: ([how, times]) => `the teacher turns the cloud document ${times} times (${how})`,
      choice: fc.tuple(
        fc.constantFrom('ArrowRight' as const, 'ArrowRight' as const, 'ArrowLeft' as const, 'click' as const),
        fc.integer({ min: 1, max: 7 }),
      ),
      weight: 80,
      can: ({ teacher }) => editor(teacher) && fullSlide(teacher),
      async does(lesson, [how, times]) {
        const { teacher, world } = lesson
        forget(lesson)
        for (let n = 0; n < times; n++) {
          // Looked up for every turn, since the last one may have replaced the picture. If there
          // is none, a click is left out and only time passes.
          const picture = cloud(teacher).find('.slide')
          if (how !== 'click') teacher.key(how)
          else if (picture) cloud(teacher).click(picture)
          await world.pass(500)
        }
      },
    }),
    action({
      says: nth => `the teacher goes to slide ${nth + 1} of the cloud document`,
      choice: fc.nat({ max: 8 }),
      weight: 20,
      // The choice goes from 0 to 8, and a place beyond the last slide is undefined, which rules
      // the action out.
      can: ({ teacher }, nth) => !isPicking(teacher) && slidesIn(teacher)?.[nth],
      does(lesson, nth) {
        forget(lesson)
        cloud(lesson.teacher).click(editor(lesson.teacher)!.querySelectorAll('li img')[nth]!)
      },
    }),
    edit('插入', 15),
    edit('删除', 10),
    edit('上移', 10),
    edit('下移', 10),
    action({
      says: n => `the teacher changes the slide's title to ${n}`,
      choice: fc.nat({ max: 999 }),
      weight: 15,
      can: ({ teacher }) =>
        isReady(teacher) && !isPicking(teacher) && cloud(teacher).find('input', '标题', editor(teacher)),
      async does(lesson, n) {
        const { teacher } = lesson
        const outdated = outdatedPictures(lesson)
        // All this has to happen before the typing, while the class still has the old picture.
        const current = editor(teacher)!.querySelector<HTMLImageElement>('.current img')!.dataset['id']!
        const place = slidesIn(teacher)!.indexOf(current)
        const pictures = outdated.get(current) ?? new Set()
        // Taken from the same place in each presentation of the lesson. If slide 258 is third and
        // the class has picture C there, C is refused for 258 from now on, until then it was
        // right.
        for (const { slides } of presentationsOf(lesson)) pictures.add(slides[place]?.cover)
        outdated.set(current, pictures)
        cloud(teacher).type(
          `第${n}稿`,
          cloud(teacher).find<HTMLInputElement>('input', '标题', editor(teacher))!,
        )
      },
    }),
    action({
      says: 'the teacher ends the show of the cloud document',
      weight: 15,
      can: ({ teacher }) => editor(teacher) && teacher.control('退出放映'),
      does: ({ teacher }) => teacher.press('退出放映'),
    }),
    action({
      says: 'the teacher closes the cloud document',
      weight: 8,
      // Limited to the document's header, as other parts of the page can have a button of this
      // name.
      can: ({ teacher }) =>
        editor(teacher) && teacher.control('关闭', teacher.find('.lesson-wps .view-header')),
      does(lesson) {
        lesson.teacher.press('关闭', lesson.teacher.find('.lesson-wps .view-header'))
        forget(lesson)
      },
    }),
  ],
  rules: [
    {
      says: 'The class has the cloud document as it is',
      broken(lesson) {
        const { teacher } = lesson
        const slides = slidesIn(teacher)
        if (!slides) return undefined
        const outdated = outdatedPictures(lesson)
        // A picture that carries no id is taken for the expected slide, so it can fail only by
        // being missing or outdated.
        const isSame = (id: string, cover: string | undefined) =>
          cover && (idIn(cover) ?? id) === id && !outdated.get(id)?.has(cover)
        // The number and the order must fit too: slides 256, 257 against 257, 256 fail at the
        // first place.
        const isWhole = (presentation: Presentation) =>
          presentation.slides.length === slides.length &&
          slides.every((slide, n) => isSame(slide, presentation.slides[n]!.cover))
        // A document that is still awaited goes before the one in the window, as the class is to
        // have the new one.
        const title = waitingTitle(teacher) ?? windowView(teacher)?.title
        const own = presentationsOf(lesson).filter(one => one.title === title)
        // Several presentations may have the same title, and it is enough that one of them fits.
        if (own.some(isWhole)) return undefined
        const seen = own.map(one => one.slides.map(({ cover }) => idIn(cover) ?? cover))
        return `${title} has ${slides}, in class it has ${seen.join(' or ') || 'nothing'}`
      },
    },
    {
      says: 'The class sees the slide of the cloud document that is on the projector',
      broken(lesson) {
        const { teacher, world, record } = lesson
        // Undefined when the cloud's page shows no slide, and then there is nothing to compare.
        const onProjector = cloud(teacher).find<HTMLImageElement>('.showing .slide')?.dataset['id']
        // While the class is at the board, it needn't see the slide.
        if (!fullSlide(teacher) || onProjector === undefined || isAtBoard(lesson)) return undefined
        const { settled } = world.school.code.show.showOf(record)
        const seen =
          settled?.sid && world.school.code.presentations.findSlide(record, settled.sid)?.slide.cover
        // Covers a show without a settled slide, a slide that can't be found and one that has no
        // picture yet.
        if (!seen) return 'it sees nothing'
        // A picture without an id can't be told apart, so it passes as the right one.
        const id = idIn(seen) ?? onProjector
        return id !== onProjector && `it sees ${id} instead of ${onProjector}`
      },
    },
  ],
}
