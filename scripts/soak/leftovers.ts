import { readFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import type { ClientUnderTest } from '../../test/support/client'
import { watchCaptures } from '../../test/support/media'
import { waitFor } from '../../test/support/waiting'
import { ffmpegOf } from './faults'
import { inMainProcess, mainProcessOf, runningProcesses } from './main-process'
import type { Stage } from './stage'

/** What a client has running and open while it shows its home page. */
interface Footprint {
  windows: string[]
  /** Kinds of the captures of screen, camera and microphone. */
  captures: string[]
  /** Where the main window's page has started its running intervals. */
  intervals: string[]
  /** Of the main process: timers, child processes, sockets and so on. */
  resources: string[]
}

const watched = new WeakMap<Page, { captures: () => Promise<string[]>; intervals: () => Promise<string[]> }>()

/** Starts to watch the main window's page. A page that replaces a killed one has to be watched again. */
export async function watchPage(page: Page): Promise<void> {
  if (!watched.has(page))
    watched.set(page, { captures: await watchCaptures(page), intervals: await watchIntervals(page) })
}

export async function footprintOf(client: ClientUnderTest): Promise<Footprint> {
  const { page } = client
  await watchPage(page)
  const { captures, intervals } = watched.get(page)!
  return {
    windows: page
      .context()
      .pages()
      .map(each => new URL(each.url()).pathname + new URL(each.url()).hash.split('?')[0])
      // Hidden, and kept for the next lesson.
      .filter(address => !address.endsWith('#/laser')),
    captures: await captures(),
    intervals: await intervals(),
    resources: await inMainProcess<string[]>(client, `(${ownResources})()`),
  }
}

/**
 * Runs in the main process. Chromium opens connections to the pages' server in advance, and closes them when it likes.
 * The standard streams and the launcher's channel are pipes only if we have started the client, not the add-in.
 */
function ownResources(): string[] {
  const handles = (process as unknown as { _getActiveHandles(): { server?: object }[] })._getActiveHandles()
  let accepted = handles.filter(({ server }) => server).length
  const streams = [process.stdout, process.stderr].filter(({ constructor }) => constructor.name === 'Socket')
  let given = streams.length + Number(process.connected)
  return process
    .getActiveResourcesInfo()
    .filter(name => name !== 'TCPSocketWrap' || accepted-- <= 0)
    .filter(name => name !== 'PipeWrap' || given-- <= 0)
}

async function watchIntervals(page: Page): Promise<() => Promise<string[]>> {
  const running = await page.evaluateHandle(() => {
    const running = new Map<unknown, string>()
    const { setInterval, clearInterval } = window
    window.setInterval = ((...args: Parameters<typeof setInterval>) => {
      const id = setInterval(...args)
      const caller = new Error().stack!.split('\n')[2] ?? ''
      running.set(id, caller.replace(/^ *at /, '').replace(/https?:.*\//, ''))
      return id
    }) as typeof setInterval
    window.clearInterval = id => {
      running.delete(id)
      clearInterval(id)
    }
    return running
  })
  return () => running.evaluate(all => [...all.values()])
}

/** The entries of `after` that `before` lacks, each as often as it is new. */
function added(before: string[], after: string[]): string[] {
  const left = [...before]
  return after.filter(entry => {
    const index = left.indexOf(entry)
    if (index >= 0) left.splice(index, 1)
    return index < 0
  })
}

/** Compares the home page after a lesson with an earlier one. What closes within seconds may. */
export async function checkLeftovers({ teacher, results }: Stage, before: Footprint): Promise<void> {
  const differences = async () => {
    const after = await footprintOf(teacher)
    return {
      'No overlay or other window stays': added(before.windows, after.windows),
      'No camera, microphone or screen capture stays': after.captures,
      'No timer, socket or process is left': [
        ...added(before.resources, after.resources),
        ...ffmpegOf(teacher).map(() => 'ffmpeg'),
        ...added(before.intervals, after.intervals).map(caller => `interval of the page: ${caller}`),
      ],
    }
  }
  let found = await differences()
  await waitFor(async () => {
    found = await differences()
    return Object.values(found).every(each => each.length === 0)
  }).catch(() => {})
  for (const [check, left] of Object.entries(found)) {
    results.expect(check)
    if (left.length > 0) results.problem(check, left.join(', '))
  }
}

/** Quits the clients and looks for processes that outlive them. */
export async function checkProcesses({ teacher, student, addin, results }: Stage): Promise<void> {
  const check = 'No process outlives its client'
  results.expect(check)
  const client = mainProcessOf(teacher)
  await addin.stop()
  if (client !== teacher.launched.process.pid) await endClientOfAddin(client)
  await Promise.all([teacher.quit(), student.quit()])
  const left = () => processesOf([teacher.profile, student.profile])
  await waitFor(() => left().length === 0).catch(() => {})
  for (const command of left()) results.problem(check, command.slice(0, 200))
}

/**
 * After a crash the add-in may have started the client again. `quit` ends only one that we have started, and the
 * add-in its own only if it has not been killed since.
 */
async function endClientOfAddin(pid: number): Promise<void> {
  // The first signal may only hide the client, which then waits for the add-in to return.
  for (let time = 0; time < 60 && runningProcesses().some(one => one.pid === pid); time++) {
    process.kill(pid, 'SIGTERM')
    await sleep(500)
  }
}

/** Command lines of all processes of the clients with these profiles. ffmpeg has its own only in its environment. */
const processesOf = (profiles: string[]) =>
  runningProcesses()
    .filter(({ pid, command }) => profiles.some(each => (command + environmentOf(pid)).includes(each)))
    .map(({ command }) => command)

function environmentOf(pid: number): string {
  try {
    return readFileSync(`/proc/${pid}/environ`, 'utf8')
  } catch {
    return '' // it has just ended
  }
}
