import { signIn } from '../people/arriving'
import type { Person } from '../people/person'
import { timeText, World } from '../world/world'

/** A lesson that runs when the service starts. */
const seeded = {
  ...{ inviteCode: 'WL7A2', classroom: /物理实验班/ },
  ...{ teacher: '陈志远', students: ['王梓涵', '李沐阳'] },
}

const length = 45 * 60_000

/** One lesson with its people. Everybody is in it when the story begins. */
export class Lesson {
  /** What has happened so far, in sentences. */
  readonly told: string[] = []
  /** When somebody last did something, or a line changed. */
  busyAt = 0

  private constructor(
    readonly world: World,
    readonly teacher: Person,
    readonly students: Person[],
    /** What the service knows of it. */
    readonly record: ReturnType<World['school']['lesson']>,
  ) {}

  static async start(seed: number): Promise<Lesson> {
    const world = await World.open(seed)
    try {
      const people: Person[] = []
      for (const name of [seeded.teacher, ...seeded.students]) people.push(await signIn(world, name))
      for (const person of people) person.press('进入课堂', person.find('li', seeded.classroom))
      await world.pass(5000)
      const [teacher, ...students] = people
      return new Lesson(world, teacher!, students, world.school.lesson(seeded.inviteCode))
    } catch (error) {
      world.close()
      throw error
    }
  }

  get people(): Person[] {
    return [this.teacher, ...this.students]
  }

  get isOver(): boolean {
    return this.world.clock.now() - this.world.clock.start > length
  }

  /** Notes what somebody does now. */
  tell(sentence: string): void {
    this.busyAt = this.world.clock.now()
    const bad = this.people.filter(({ computer }) => computer.line.state !== 'good')
    const lines = bad.map(({ name, computer }) => `${name}'s line is ${computer.line.state}`).join(', ')
    this.told.push(`${timeText(this.busyAt)}  ${sentence}${lines && `  (${lines})`}`)
  }

  /** All lines are good, and nobody has done anything for half a minute. */
  get isAtRest(): boolean {
    return (
      this.world.clock.now() - this.busyAt >= 30_000 &&
      this.people.every(({ computer }) => computer.line.state === 'good')
    )
  }
}
