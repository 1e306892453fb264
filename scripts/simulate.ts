/**
 * npm run simulate: plays random lessons in virtual time until it is stopped, on all cores.
 * --lessons N ends after N of them, --seed S begins with the lesson of that seed and plays no other without --lessons.
 * --minutes M goes on with random ones until so much time has passed.
 * --area X (repeatable) only lets the people of these areas act.
 * --story FILE plays what it tells, at the computers of the lesson with the same --seed.
 */
import { fork, type ChildProcess } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { availableParallelism, freemem } from 'node:os'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { areas as allAreas, type AreaName } from '../test/simulation/areas'
import { buildPrograms } from '../test/simulation/programs/programs'
import type { Played, Task, Told } from '../test/simulation/story/player'

const { values } = parseArgs({
  options: {
    lessons: { type: 'string' },
    minutes: { type: 'string' },
    seed: { type: 'string' },
    area: { type: 'string', multiple: true },
    players: { type: 'string' },
    story: { type: 'string' },
  },
})

/** What a player may use, in MB. One that has more is replaced by a new one. */
const memoryLimit = 1500
/** A turn of a lesson takes at most a few seconds, in milliseconds. */
const longestSilence = 180_000
const players =
  Number(values.players) ||
  Math.max(1, Math.min(availableParallelism(), Math.floor(freemem() / 1e6 / memoryLimit)))
const areas = (values.area ?? []) as AreaName[]
const unknown = areas.filter(name => !Object.hasOwn(allAreas, name))
if (unknown.length > 0) {
  console.error(`Unknown area: ${unknown.join(', ')}. The areas are: ${Object.keys(allAreas).join(', ')}.`)
  process.exit(1)
}
const story = values.story && readFileSync(values.story, 'utf8')
const randomSeed = () => Math.floor(Math.random() * 1e9)
const first = Number(values.seed ?? randomSeed())
const lessons = Number(values.lessons ?? (values.seed ? 1 : values.minutes ? 0 : Infinity))

let started = 0
let played = 0
let failed = 0
const startedAt = Date.now()
const deadline = startedAt + Number(values.minutes ?? 0) * 60_000

function nextSeed(): number | undefined {
  if (started < lessons) return first + started++
  return Date.now() < deadline ? randomSeed() : undefined
}

function report(): void {
  const perMinute = Math.round((played * 60_000) / (Date.now() - startedAt))
  const line = `${played} lessons, ${failed} failed, ${perMinute} a minute`
  if (process.stdout.isTTY) process.stdout.write(`\r${line} `)
}

function startPlayer(): ChildProcess {
  return fork(join(import.meta.dirname, '../test/simulation/story/player.ts'), {
    execArgv: [
      ...['--import', 'tsx', '--no-warnings'],
      // With a small space for new objects, a fifth of the time goes to collecting them.
      ...[`--max-old-space-size=${memoryLimit}`, '--max-semi-space-size=64'],
    ],
    env: { ...process.env, TZ: 'Asia/Shanghai' },
  })
}

/** Returns what went wrong, or the player's report. */
function playLesson(player: ChildProcess, task: Task): Promise<Played | string> {
  player.send(task)
  return new Promise(resolve => {
    let last = 'before the first turn'
    const watch = setTimeout(() => end(`The lesson hangs. The last that happened:\n${last}`), longestSilence)
    const onMessage = (message: Played | Told) => {
      if (!('told' in message)) return end(message)
      last = message.told
      watch.refresh()
    }
    const onExit = () => end(`The player has ended. The last that happened:\n${last}`)
    function end(result: Played | string): void {
      clearTimeout(watch)
      player.off('message', onMessage).off('exit', onExit)
      resolve(result)
    }
    player.on('message', onMessage).on('exit', onExit)
  })
}

async function keepPlaying(): Promise<void> {
  let player = startPlayer()
  for (let seed = nextSeed(); seed !== undefined; seed = nextSeed()) {
    const result = await playLesson(player, { seed, areas, story })
    played++
    const told = typeof result === 'string' ? result : result.failure?.story
    if (told) {
      failed++
      console.log(`\n── Lesson ${seed}. To play it again: npm run simulate -- --seed ${seed}\n${told}\n`)
    }
    report()
    if (typeof result === 'string' || result.memory > memoryLimit) {
      player.kill('SIGKILL')
      player = startPlayer()
    }
  }
  player.kill()
}

await buildPrograms()
console.log(`${players} players with up to ${memoryLimit} MB each, from seed ${first}`)
await Promise.all(Array.from({ length: values.minutes ? players : Math.min(players, lessons) }, keepPlaying))
console.log(`\n${played} lessons, ${failed} failed`)
process.exit(failed > 0 ? 1 : 0)
