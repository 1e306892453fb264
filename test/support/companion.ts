/*
 * Opens the companion's tile, then waits in turn for the prompt on the page and for the service's
 * last speech task to count exactly one socket.
 */
import { useTile } from './actions-bar'
import type { ClientUnderTest } from './client'
import { expect } from './fixtures'
import type { School } from './school'
import type { Screen } from './screen'

/** Returns the figure once the companion listens. */
export async function openCompanion(client: ClientUnderTest, school: School, screen?: Screen) {
  await useTile(client, '课堂互动', 'AIVesko', screen)
  await client.page.getByText('老师，请试麦').waitFor()
  const sockets = async () => {
    const { tasks } = await school.console.get('/_control/speech')
    // While there is no task yet this gives undefined, not an error, so the poll below tries
    // again.
    return (tasks as { sockets: number }[]).at(-1)?.sockets
  }
  await expect.poll(sockets).toBe(1)
  return client.page.locator('.lecture-float-layer .logo')
}
