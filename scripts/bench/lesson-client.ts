import { Rig } from '../../test/support/rig'
import type { Bench } from './measure'

export type Client = Awaited<ReturnType<Rig['inLesson']>>

export async function inNewClient<Result>(
  service: Bench['service'],
  work: (client: Client, rig: Rig) => Promise<Result>,
  options?: Parameters<Rig['inLesson']>[0],
) {
  const rig = new Rig(service)
  try {
    await rig.school.control('reset')
    // Pages are drawn to the screen's size, which a headless page takes for 800 by 600.
    if (process.platform === 'linux') await rig.screen()
    return await work(await rig.inLesson(options), rig)
  } finally {
    await rig.stop()
  }
}
