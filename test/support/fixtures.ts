import { copyFile, mkdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, test } from 'vitest'
import type { RunningService } from '../../scripts/launch'
import type { Show } from './addin'
import type { ClientUnderTest } from './client'
import type { Lesson } from './lesson'
import { Rig, startService } from './rig'
import type { School } from './school'
import type { Screen } from './screen'

export { describe, expect } from 'vitest'

interface Fixtures {
  /** One process for each worker, reset before each journey. */
  service: RunningService
  /** For what the fixtures below don't cover: another user or language, several clients, a phone. */
  rig: Rig
  school: School
  /** A virtual display. The journey's clients open on it. */
  screen: Screen
  /** A client on a new profile. */
  client: ClientUnderTest
  /** A client on the home page of `defaultTeacher`. */
  signedIn: ClientUnderTest
  /** A client that presents `seededLesson`. */
  inLesson: ClientUnderTest & Lesson
  /** The same over the stand-in add-in's slide show, with `addin`. */
  inShow: ClientUnderTest & Show
  /** A client that attends `seededLesson` as its `student`. */
  asStudent: ClientUnderTest & Lesson
}

/** Vitest's `it` with our fixtures. A journey gets those that it names, in the order of this list. */
export const it = test.extend<Fixtures>({
  service: [
    // eslint-disable-next-line no-empty-pattern -- Vitest reads a fixture's dependencies from this pattern
    async ({}, use) => {
      const service = await startService()
      await use(service)
      await service.stop()
    },
    { scope: 'worker' },
  ],
  rig: async ({ service, task, skip }, use) => {
    const rig = new Rig(service, reason => skip(reason))
    await rig.school.control('reset')
    await use(rig)
    const pageErrors = rig.clients.flatMap(client => client.pageErrors)
    try {
      if (task.result?.state === 'fail' || pageErrors.length > 0) await saveEvidence(rig, task.name)
    } finally {
      await rig.stop()
    }
    expect(pageErrors, 'uncaught errors in the client’s pages').toEqual([])
  },
  school: ({ rig }, use) => use(rig.school),
  screen: async ({ rig }, use) => use(await rig.screen()),
  client: async ({ rig }, use) => use(await rig.client()),
  signedIn: async ({ rig }, use) => use(await rig.signedIn()),
  inLesson: async ({ rig }, use) => use(await rig.inLesson()),
  inShow: async ({ rig }, use) => use(await rig.inShow()),
  asStudent: async ({ rig }, use) => use(await rig.asStudent()),
})

/** Keeps screenshots and logs of a failed journey. */
async function saveEvidence(rig: Rig, journey: string): Promise<void> {
  const folder = join('.cache/failures', journey.replaceAll(/[^\p{L}\d]+/gu, '-').slice(0, 80))
  await rm(folder, { recursive: true, force: true })
  await mkdir(folder, { recursive: true })
  // Any of these may fail: the client may have crashed or quit. A page that hangs never answers.
  const saved = Promise.allSettled([
    rig.currentScreen?.screenshot(join(folder, 'screen.png')),
    rig.school.log().then(log => writeFile(join(folder, 'service.json'), JSON.stringify(log, null, 1))),
    ...rig.clients.flatMap((client, n) => [
      writeFile(join(folder, `client-${n}.log`), client.output.join('\n')),
      client.invoke<string>('get-log-path').then(logs => {
        return copyFile(join(logs, 'renderer.log'), join(folder, `client-${n}-pages.log`))
      }),
      client.page.screenshot({ path: join(folder, `client-${n}.png`), timeout: 5000 }),
    ]),
  ])
  await Promise.race([saved, pause(10_000)])
  console.error(`Screenshots and logs: ${folder}`)
}
