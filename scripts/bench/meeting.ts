/*
 * Measures what a meeting page with nine received cameras costs in processor time, against a bare
 * page that plays nine streams of the same room. For each provider a fresh rig starts a meeting,
 * fills it with members, turns the grid to its second page and then opens the bare window beside
 * it. Both are read over the same ten seconds, so they share the load of the machine. The order
 * matters: the bare page copies the size of a tile that must already be on the screen.
 */
import { join, resolve } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { deployment } from '@/shared/deployment'
import { signMeetingToken } from '@/shared/meeting-token'
import { sfuPath } from '@/shared/sfu-messages'
import { chromium, type Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import { cameraArgs, sfuState } from '../../test/support/media'
import { providers, startMeeting } from '../../test/support/meeting'
import { Rig } from '../../test/support/rig'
import { waitFor } from '../../test/support/waiting'
import { nodeConfig } from '../../vite.config'
import { launchClient, sfuKeyOf, type RunningService } from '../launch'
import { processorTime, ratio, type Bench, type Figure } from './measure'

const measuredTime = 10_000
/** With the teacher, they fill two pages of the grid. The second shows nine received cameras. */
const members = 17

export async function measure(bench: Bench): Promise<Figure[]> {
  // The bare window's main program is built once, before the loop, because the launch for each
  // provider runs it from out/bench.
  await build(nodeConfig('scripts/bench/empty-main.ts', 'out/bench', 'es'))
  const figures: Figure[] = []
  for (const provider of providers) figures.push(...(await measureProvider(bench, provider)))
  return figures
}

async function measureProvider({ service, folder }: Bench, { name, provider }: (typeof providers)[number]) {
  const rig = new Rig(service)
  try {
    await rig.school.control('reset')
    const client = await rig.inLesson({ args: await cameraArgs('red') })
    await startMeeting(client, rig.school, provider)
    // The client is the first peer because it joins before the members and the bare page do. Later
    // reads of its received streams depend on that position.
    const own = async () => (await sfuState(service)).peers[0]
    await waitFor(async () => (await own())?.sends.length === 2, 'the teacher’s devices')
    // The bare page sends nothing and plays no sound.
    await client.dispatch('changeMeeting', { audio: false, video: false })
    const behaviours = ['joiningMeeting', 'sendingMedia']
    await rig.school.control('class', { students: members, meeting: true, behaviours })
    // More than 17 peers means that all the members are there beside the teacher, so the loop
    // below misses none of them.
    await waitFor(async () => (await sfuState(service)).peers.length > members, 'the members')
    for (const { id } of (await sfuState(service)).peers) {
      await rig.school.control('sfu/member', {
        lessonId: client.lessonId,
        identityId: id,
        audio: false,
        video: true,
      })
    }
    await client.button('展开').click()
    await client.page.locator('.pager.next').click()
    const bare = await startBarePage(rig, join(folder, `bare-${provider}`), client)
    await sleep(5000)

    // The packet counts keep the order of the received streams, since the two readings are
    // compared by index.
    const packets = async () =>
      (await own())!.receives.filter(({ kind }) => kind === 'video').map(({ packets }) => packets)
    const read = () => Promise.all([processorTime(client), processorTime(bare), packets()])
    const before = await read()
    await sleep(measuredTime)
    const after = await read()
    // A camera counts when its packets grew in the ten seconds. One that stands still does not,
    // nor does one that is missing from the first reading, as a comparison with undefined is
    // false.
    const received = after[2].filter((count, n) => count > before[2][n]!).length
    return [
      {
        what: `Processor time in 10 s with nine tiles over ${name}, against a bare page with nine such streams`,
        measured: ratio({ ours: after[0] - before[0], baseline: after[1] - before[1] }),
        wanted: 'at most 1.5 times',
      },
      { what: 'Cameras that are received meanwhile', measured: `${received} of ${members}`, wanted: '9' },
    ]
  } finally {
    await rig.stop()
  }
}

/** An empty window of the same shell and size, which joins the client's room. */
async function startBarePage(rig: Rig, profile: string, client: { page: Page; lessonId: string }) {
  const { service } = rig
  const program = { file: 'out/bench/empty-main.js', page: 'empty.html' }
  const args = ['--fill-screen']
  const launched = await launchClient({ headless: true, output: 'ignore', service, profile, program, args })
  rig.onStop(() => launched.stop())
  await launched.usable()
  const browser = await chromium.connectOverCDP(launched.devtools)
  rig.onStop(() => browser.close())
  const pages = browser.contexts().flatMap(context => context.pages())
  const page = pages.find(each => each.url().includes(program.page))!
  // An emulated viewport would not do: what lies outside the real window is never drawn.
  const size = await client.page.evaluate(() => [innerWidth, innerHeight].join())
  // The sizes are joined to text such as "1280,720", because two arrays would never be equal by
  // ===.
  await page.waitForFunction(size => [innerWidth, innerHeight].join() === size, size)
  const tile = JSON.stringify(await client.page.locator('.cell').first().boundingBox())
  const url = JSON.stringify(await roomUrl(service, client.lessonId))
  // The script and the call go in as one text, so that the call finds the global that the bundle
  // defines. The address and the tile are inserted as JSON, which makes them valid literals.
  await page.evaluate(`${await barePageScript()}; bare.playRoom(${url}, ${tile})`)
  // Index 8 is the ninth video, so measuring does not begin before all nine elements are there.
  await page.locator('video').nth(8).waitFor()
  return { page, launched }
}

async function roomUrl(service: RunningService, roomId: string): Promise<string> {
  const key = (await sfuKeyOf(service))[deployment.sfu.tokenKeyVariable]!
  // The token is signed for this room and this peer, so both must match the values beside it in
  // the query.
  const query = new URLSearchParams({ roomId, peerId: 'bare', token: signMeetingToken(key, roomId, 'bare') })
  return `wss://${deployment.sfu.host}${sfuPath}?${query}`
}

/**
 * Bundles the page's script in memory. The repository's Vite config is not loaded, so the alias
 * for src is given again here. One entry in one format gives a single output, whose first chunk is
 * the whole script.
 */
async function barePageScript(): Promise<string> {
  const [bundle] = (await build({
    configFile: false,
    logLevel: 'warn',
    resolve: { alias: { '@': resolve('src') } },
    build: {
      write: false,
      lib: { entry: 'scripts/bench/bare-meeting-page.ts', name: 'bare', formats: ['iife'] },
    },
  })) as Rolldown.RolldownOutput[]
  return bundle!.output[0].code
}
