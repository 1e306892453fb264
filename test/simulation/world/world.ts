/*
 * Builds a simulated school whose service and computers run on one clock, one seed and one shared
 * log. `open` creates the service first and the temporary folder last; `computer` then adds
 * machines, each with a disk below that folder and a console that writes to the log. `close` takes
 * things down in the order that their use of each other asks for: computers, service, folder.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Console } from 'node:console'
import { Writable } from 'node:stream'
import { Chance } from './chance'
import { Clock } from './clock'
import { Computer } from './computer'
import { School } from './school'

/** A Monday morning, a little before the first lesson. */
const start = Date.parse('2026-09-14T07:55:00+08:00')

/** All that a story needs: the time, the service and the computers. */
export class World {
  readonly computers: Computer[] = []
  /** What the programs have written, each line with its time and its program. */
  readonly log: string[] = []

  private constructor(
    readonly clock: Clock,
    readonly chance: Chance,
    readonly school: School,
    private readonly folder: string,
  ) {}

  static async open(seed: number): Promise<World> {
    const clock = new Clock(start)
    const chance = new Chance(seed)
    const log: string[] = []
    const school = await School.open(clock, chance.branch(), consoleOf('service', clock, log))
    const world = new World(clock, chance, school, mkdtempSync(join(tmpdir(), 'lumora-simulation-')))
    // Puts the list that the service's console already writes to in place of the one the field
    // began with, so that the service and the computers fill the same log.
    return Object.assign(world, { log })
  }

  computer(name: string, system: 'win32' | 'darwin' = 'win32'): Computer {
    const { clock, chance, school } = this
    const computer = new Computer({
      ...{ name, system, clock, school, chance: chance.branch() },
      folder: mkdtempSync(join(this.folder, 'disk-')),
      console: consoleOf(name, clock, this.log),
    })
    this.computers.push(computer)
    return computer
  }

  readonly pass = (milliseconds: number): Promise<void> => this.clock.pass(milliseconds)

  close(): void {
    for (const computer of this.computers) computer.cutPower()
    this.school.close()
    rmSync(this.folder, { recursive: true, force: true })
  }
}

/** "08:14:03.250", in the school's time. */
export const timeText = (time: number): string => new Date(time + 8 * 3_600_000).toISOString().slice(11, 23)

/**
 * Each write becomes one entry, stamped with the simulated time, so a message of several lines
 * stays together.
 */
function consoleOf(program: string, clock: Clock, log: string[]): Console {
  const stream = new Writable({
    write(piece, _encoding, done) {
      log.push(`${timeText(clock.now())} ${program}: ${String(piece).trimEnd()}`)
      done()
    },
  })
  return new Console(stream, stream)
}
