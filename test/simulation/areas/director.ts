import fc from 'fast-check'
import { signIn } from '../people/arriving'
import type { Person } from '../people/person'
import { action, memory, type Area } from '../story/area'
import type { Lesson } from '../story/lesson'
import { lineStates } from '../world/line'
import { unwanted } from './life'

/** She prepares a seminar in her office, and goes on at home. */
const presenter = '林晓燕'
const places = ['office', 'home']

/** An edit is kept on the disk so long after it at the latest, if the service doesn't have it yet. */
const copyTime = 6000

interface Scheme {
  /** The titles of its slides, as she has seen them after each change. */
  versions: { titles: string; time: number }[]
  /** How many slides there will be when all that she has pressed has happened. */
  length: number
  /** How she left it, until she opens it again. */
  left?: { at: Person; list: Element; time: number; isSaved: boolean }
}

/** Shared with the seminar for which she prepares. */
export const prepared = memory(() => ({
  people: [] as Person[],
  schemes: new Map<string, Scheme>(),
  edits: 0,
  wrong: undefined as string | undefined,
}))

/** The editor, if nothing lies over it. */
function editorOf(person: Person | undefined) {
  const window = person?.in('director')
  const [, id] = /^\/edit\/(\d+)/.exec(window?.route ?? '') ?? []
  const list = window?.find('.slide-entry')?.parentElement
  if (!window || !id || !list || window.modal || window.find('.director-editor > .overlay')) return undefined
  const titles = [...list.querySelectorAll('.title')].map(title => title.textContent!.replace(/^\d+\. /, ''))
  return { window, id, list, entries: [...list.children] as HTMLElement[], titles: titles.join(' | ') }
}

type Editor = NonNullable<ReturnType<typeof editorOf>>

/** She looks at her scheme: what she left must be there. */
function look(lesson: Lesson, person: Person): void {
  const memory = prepared(lesson)
  const editor = editorOf(person)
  if (!editor) return
  const { id, list, entries, titles } = editor
  const time = lesson.world.clock.now()
  const scheme = memory.schemes.get(id) ?? { versions: [], length: entries.length }
  memory.schemes.set(id, scheme)
  const { versions, left } = scheme
  const last = versions.at(-1)
  if (left && left.list !== list) {
    scheme.left = undefined
    scheme.length = entries.length
    const known = versions.filter((_, n) => (versions[n + 1]?.time ?? Infinity) > left.time - copyTime)
    // What the service didn't get is on the other computer.
    const isHere = left.isSaved || left.at === person
    if (isHere && !known.some(version => version.titles === titles))
      memory.wrong = `she left “${last?.titles}” and finds “${titles}”`
  }
  if (last?.titles !== titles) versions.push({ titles, time })
}

/** The scheme whose editor is open, perhaps behind a dialog. */
function openScheme(lesson: Lesson, person: Person): Scheme | undefined {
  const [id = ''] = /\d+$/.exec(person.in('director').route) ?? []
  return prepared(lesson).schemes.get(id)
}

export function leave(lesson: Lesson, person: Person, isSaved: boolean): void {
  look(lesson, person)
  const scheme = openScheme(lesson, person)
  const { list, entries } = editorOf(person) ?? {}
  // It was still being saved.
  if (scheme?.left && !isSaved) scheme.left.isSaved = false
  if (!scheme || !list) return
  // What is still under way may come or not.
  const isCertain = scheme.length === entries?.length
  scheme.left = isCertain ? { at: person, list, time: lesson.world.clock.now(), isSaved } : undefined
}

/** Notes that she wants to end what is held with the scheme. */
function noteEnd(lesson: Lesson, scheme: string): void {
  const { code, service } = lesson.world.school
  for (const { id, liveCasterId } of code.lessons.runningLessons(service.worldOf(0)!))
    if (String(liveCasterId) === scheme) unwanted(lesson).add(id)
}

/** What a dialog's button does to the scheme that is open behind it. */
export function decide(lesson: Lesson, person: Person, button: string): void {
  const { modal, route, textOf } = person.in('director')
  if (button === '确定' && modal && /结束(导播|原有课堂)/.test(textOf(modal)))
    noteEnd(lesson, /\d+$/.exec(route)![0])
  const scheme = openScheme(lesson, person)
  if (!scheme?.left) return
  if (button === '仍要离开') scheme.left.isSaved = false
  // She prefers what the service has, or what she had left here before she went on at the other place.
  if (button === '放弃' || (button === '恢复' && scheme.left.at !== person)) scheme.left = undefined
}

const at = fc.nat({ max: 1 })
export const where = (n: number) => `${presenter} at the ${places[n]}`

/** Something that she does with the scheme that is open. */
const edit = (
  says: string,
  weight: number,
  /** Returns how many slides will be added by it. */
  does: (editor: Editor, lesson: Lesson, nth: number) => Promise<number | void>,
) =>
  action({
    says: ([n, nth]) => `${where(n)} ${says} ${nth + 1}`,
    choice: fc.tuple(at, fc.nat({ max: 8 })),
    weight,
    can: (lesson, [n, nth]) => editorOf(prepared(lesson).people[n])?.entries[nth],
    async does(lesson, [n, nth]) {
      const person = prepared(lesson).people[n]!
      look(lesson, person)
      const editor = editorOf(person)!
      const scheme = prepared(lesson).schemes.get(editor.id)!
      // The window may still be saving before it closes.
      scheme.left = undefined
      scheme.length += (await does(editor, lesson, nth)) ?? 0
      await lesson.world.pass(1000)
      look(lesson, person)
    },
  })

/** A colleague prepares a seminar in the director while the others are in the lesson. */
export const director: Area = {
  actions: [
    action({
      says: n => `${where(n)} starts the client`,
      choice: at,
      weight: 2,
      can: (lesson, n) => prepared(lesson).people.length === n,
      async does(lesson, n) {
        prepared(lesson).people.push(await signIn(lesson.world, presenter, where(n)))
      },
    }),
    action({
      says: n => `${where(n)} opens the director`,
      choice: at,
      weight: 100,
      can: (lesson, n) => {
        const { people } = prepared(lesson)
        // She has closed it at the other place.
        return people[n]?.control('导播') && !people.some(person => person.in('director').sees)
      },
      async does(lesson, n) {
        const person = prepared(lesson).people[n]!
        person.press('导播')
        await lesson.world.pass(1000)
        if (person.control('开启体验')) person.press('开启体验')
      },
    }),
    action({
      says: n => `${where(n)} creates a scheme`,
      choice: at,
      weight: 20,
      can: (lesson, n) => prepared(lesson).people[n]?.in('director').control('新建导播方案'),
      async does(lesson, n) {
        const window = prepared(lesson).people[n]!.in('director')
        window.press('新建导播方案')
        await lesson.world.pass(1500)
        if (window.control('使用')) window.press('使用')
      },
    }),
    action({
      says: ([n, nth]) => `${where(n)} opens the scheme ${nth + 1}`,
      choice: fc.tuple(at, fc.nat({ max: 2 })),
      weight: 60,
      can: (lesson, [n, nth]) => {
        const window = prepared(lesson).people[n]?.in('director')
        return !window?.modal && window?.find(`.program-card:nth-of-type(${nth + 2}) .open`)
      },
      does: (lesson, [n, nth]) => {
        const window = prepared(lesson).people[n]!.in('director')
        window.click(window.find(`.program-card:nth-of-type(${nth + 2}) .open`)!)
      },
    }),
    edit('renames page', 100, async ({ window, entries }, lesson, nth) => {
      window.click(entries[nth]!)
      await lesson.world.pass(300)
      if (!window.control('重命名')) return
      window.press('重命名')
      await lesson.world.pass(500)
      const field = window.modal && window.find<HTMLInputElement>('input', undefined, window.modal)
      if (!field) return
      window.type(`第${++prepared(lesson).edits}稿`, field)
      window.press('确定')
    }),
    edit('copies page', 30, async ({ window, entries }, _lesson, nth) => {
      window.press(/^复制/, entries[nth])
      return 1
    }),
    edit('deletes page', 15, async ({ window, entries }, lesson, nth) => {
      window.press(/^删除/, entries[nth])
      await lesson.world.pass(500)
      if (!window.modal || !window.control('删除')) return 0
      window.press('删除')
      return -1
    }),
    edit('adds after page', 30, async ({ window, entries }, lesson, nth) => {
      window.press('在下方添加', entries[nth])
      await lesson.world.pass(500)
      const layout = window.find('.choose')
      if (!layout) return 0
      window.click(layout)
      return 1
    }),
    edit('saves on page', 15, async ({ window }) => window.press('保存')),
    edit('undoes something on page', 10, async ({ window, entries }, lesson) => {
      window.press('撤销')
      await lesson.world.pass(500)
      return (editorOf(window) ?? { entries }).entries.length - entries.length
    }),
    action({
      says: n => `${where(n)} closes the director's window`,
      choice: at,
      weight: 30,
      can: (lesson, n) => prepared(lesson).people[n]?.in('director').sees,
      does(lesson, n) {
        const person = prepared(lesson).people[n]!
        leave(lesson, person, true)
        person.in('director').closeWindow()
      },
    }),
    action({
      says: ([n, button]) => `${where(n)} presses ${button} in the dialog`,
      choice: fc.tuple(at, fc.constantFrom('恢复', '恢复', '放弃', '确定', '取消', '仍要离开', '重试')),
      weight: 100,
      can: (lesson, [n, button]) => {
        const window = prepared(lesson).people[n]?.in('director')
        return window?.modal && window.control(button)
      },
      does(lesson, [n, button]) {
        const person = prepared(lesson).people[n]!
        decide(lesson, person, button)
        person.in('director').press(button)
      },
    }),
    action({
      says: ([n, what]) => `${where(n)}: ${what}`,
      choice: fc.tuple(at, fc.constantFrom('the page crashes', 'the client is killed', 'the power goes')),
      weight: 3,
      can: (lesson, [n]) => prepared(lesson).people[n]?.in('director').sees,
      does(lesson, [n, what]) {
        const person = prepared(lesson).people[n]!
        const { computer } = person
        leave(lesson, person, false)
        if (what === 'the page crashes') computer.windowIn('director')!.webContents.forcefullyCrashRenderer()
        else if (what === 'the client is killed') computer.kill()
        else computer.cutPower()
      },
    }),
    action({
      says: n => `${where(n)} starts the client again`,
      choice: at,
      weight: 100,
      can: (lesson, n) => prepared(lesson).people[n]?.computer.isRunning === false,
      does: (lesson, n) => prepared(lesson).people[n]!.computer.start(),
    }),
    action({
      says: ([n, state, seconds]) => `${where(n)}: the line is ${state} for ${seconds} s`,
      choice: fc.tuple(
        at,
        fc.constantFrom(...lineStates.filter(state => state !== 'good')),
        fc.integer({ min: 1, max: 100 }),
      ),
      weight: 5,
      can: (lesson, [n]) => prepared(lesson).people[n]?.computer.line.state === 'good',
      does(lesson, [n, state, seconds]) {
        const { line } = prepared(lesson).people[n]!.computer
        line.become(state)
        lesson.world.clock.after(seconds * 1000, () => line.become('good'))
      },
    }),
  ],
  rules: [
    {
      says: 'Every edit of a scheme is there when it is opened again',
      broken(lesson) {
        for (const person of prepared(lesson).people) look(lesson, person)
        return prepared(lesson).wrong
      },
    },
    {
      says: 'The service has the scheme as its teacher sees it',
      broken(lesson) {
        const [editor, other] = prepared(lesson).people.flatMap(person => editorOf(person) ?? [])
        if (!editor || other?.id === editor.id) return undefined
        const { service, code } = lesson.world.school
        const world = service.worldOf(0)!
        const owner = [...world.people.values()].find(({ name }) => name === presenter)!
        const record = code.schemes
          .programsFor(world, owner)
          .find(one => String(one.liveCasterId) === editor.id)
        const titles = record?.slides.map(({ title }) => title).join(' | ')
        return titles !== editor.titles && `she sees “${editor.titles}”, the service has “${titles}”`
      },
    },
  ],
}
