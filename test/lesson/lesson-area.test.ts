/*
 * Toggles the members panel in the page's store and waits until mainIsFull reports the opposite of
 * its visibility.
 */
import { expect, it } from '../support/fixtures'
import { dispatchInPage, stateInPage } from '../support/page-store'

it('reports whether a side panel narrows the lesson area', async ({ inLesson }) => {
  for (const visible of [true, false]) {
    await dispatchInPage(inLesson, 'setVisibleMembers', visible)
    await expect.poll(() => stateInPage(inLesson, 'mainIsFull')).toBe(!visible)
  }
})
