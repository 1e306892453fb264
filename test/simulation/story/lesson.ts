import { signIn } from '../people/arriving'
import type { Person } from '../people/person'
import { timeText, World } from '../world/world'
import type { Rule } from './area'

/** A lesson that runs when the service starts. */
export const seeded = {
  ...{ inviteCode: 'WL7A2', classroom: /物理实验班.*进入课堂/ },
  ...{ teacher: '陈志远', colleague: '赵敏', students: ['王梓涵', '李沐阳'] },
}

/** From the home page. */
export const enterLesson = (person: Person) => person.press('进入课堂', person.find('li', seeded.classroom))

/** Students whose page shows this lesson, and not one before it that is over. */
export const attendsAsStudent = ({ record }: Lesson, { lesson }: Person) =>
  lesson?.as === 'student' && lesson.id === record.id

const length = 45 * 60_000
/**
 * After so much time without trouble and without anybody acting, everything must be right. A presenter who only talks
 * learns of a dead connection from the heartbeat that comes every minute, and 20 s later.
 */
const rest = 90_000

type LessonRecord = ReturnType<World['school']['lesson']>

/** How often the rules are checked that also hold while people act. */
const watchInterval = 5000

export class BrokenRule extends Error {}

/** One class with its people. Everybody is in its lesson when the story begins. */
export class Lesson {
  /** What has happened so far, in sentences. */
  readonly told: string[] = []
  /** When somebody last did something, or something happened to a computer. */
  private busyAt = 0
  /** Rules that are broken just now, and since when. */
  private readonly brokenSince = new Map<Rule, number>()
  /** What was wrong for too long. */
  private lastingFault?: string

  private constructor(
    readonly world: World,
    /** The class's own, and then a colleague who has come. */
    readonly teachers: Person[],
    readonly students: Person[],
    private readonly first: LessonRecord,
    private readonly rules: readonly Rule[],
    private readonly onTold?: (sentence: string) => void,
  ) {
    this.watchRules()
  }

  static async start(
    seed: number,
    rules: readonly Rule[] = [],
    onTold?: (sentence: string) => void,
    { hasPens = false, hasMac = false } = {},
  ): Promise<Lesson> {
    const world = await World.open(seed)
    try {
      const record = world.school.lesson(seeded.inviteCode)
      record.digitalPen = world.chance.branch().below(5) === 0 || hasPens
      const people: Person[] = []
      for (const name of [seeded.teacher, ...seeded.students]) {
        const isMac = world.chance.below(4) === 0 || (hasMac && name === seeded.teacher)
        people.push(await signIn(world, name, undefined, isMac ? 'darwin' : 'win32'))
      }
      people.forEach(enterLesson)
      await world.pass(5000)
      const [teacher, ...students] = people
      return new Lesson(world, [teacher!], students, record, rules, onTold)
    } catch (error) {
      world.close()
      throw error
    }
  }

  /** Whoever presents the lesson, or else the class's own teacher. */
  get teacher(): Person {
    return this.teachers.find(({ isTeaching }) => isTeaching) ?? this.teachers[0]!
  }

  get people(): Person[] {
    return [...this.teachers, ...this.students]
  }

  /** Any number means one of them. */
  readonly someone = (number: number): Person => this.people[number % this.people.length]!

  /** What the service knows of the class's lessons, newest last. */
  get records(): LessonRecord[] {
    return this.world.school.lessonsOf(this.first.classroomId)
  }

  /** Of the lesson that runs, or ran last. */
  get record(): LessonRecord {
    return this.records.at(-1)!
  }

  get isOver(): boolean {
    return this.world.clock.now() - this.world.clock.start > length
  }

  /** Notes what somebody does now. */
  tell(sentence: string): void {
    this.busyAt = this.world.clock.now()
    const bad = this.people.filter(({ computer }) => computer.line.state !== 'good')
    const lines = bad.map(({ name, computer }) => `${name}'s line is ${computer.line.state}`).join(', ')
    const told = `${timeText(this.busyAt)}  ${sentence}${lines && `  (${lines})`}`
    this.told.push(told)
    this.onTold?.(told)
  }

  /** Lets the time pass. If nothing has disturbed the lesson for a while, the rules must hold at its end. */
  async pause(milliseconds: number): Promise<void> {
    await this.world.pass(milliseconds)
    if (this.lastingFault) throw new BrokenRule(this.lastingFault)
    const lines = this.world.computers.map(({ line }) => line)
    const quietSince = Math.max(this.busyAt, ...lines.map(line => line.since))
    const isGood = lines.every(line => line.state === 'good')
    if (isGood && this.world.clock.now() - quietSince >= rest) this.checkRules()
  }

  /** All that was in trouble gets well. */
  async comeToRest(): Promise<void> {
    for (const computer of this.world.computers) {
      computer.line.become('good')
      computer.wake()
      await computer.start()
    }
    await this.pause(120_000)
  }

  /** One lesson is over, and the next has not begun for everybody. */
  private get isBetweenLessons(): boolean {
    const { id, endedAt } = this.record
    return endedAt !== undefined || this.people.some(({ lesson }) => lesson && lesson.id !== id)
  }

  private watchRules(): void {
    this.world.clock.after(watchInterval, () => this.watchRules())
    const now = this.world.clock.now()
    for (const rule of this.rules) {
      if (rule.within === undefined) continue
      const wrong = !this.isBetweenLessons && rule.broken(this)
      if (!wrong) this.brokenSince.delete(rule)
      else if (!this.brokenSince.has(rule)) this.brokenSince.set(rule, now)
      else if (now - this.brokenSince.get(rule)! >= rule.within)
        this.lastingFault ??= `${rule.says}: ${wrong}`
    }
  }

  private checkRules(): void {
    const { isBetweenLessons } = this
    for (const { says, broken, betweenLessons } of this.rules) {
      if (isBetweenLessons && !betweenLessons) continue
      const wrong = broken(this)
      if (wrong) throw new BrokenRule(`${says}: ${wrong}`)
    }
  }
}
