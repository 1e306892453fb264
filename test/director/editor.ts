import type { Locator, Page } from 'playwright-core'
import type { DirectorState } from '../../src/store/modules/director'
import { pageStore } from '../support/page-store'

/** The director window's own state. */
export const editorState = (page: Page) =>
  page.evaluate<DirectorState>(`${pageStore}.then(({ state }) => JSON.parse(JSON.stringify(state.director)))`)

/** A point of an element, as fractions of its width and height. */
export async function pointOf(element: Locator, across = 0.5, down = 0.5): Promise<[x: number, y: number]> {
  const { x, y, width, height } = (await element.boundingBox())!
  return [x + width * across, y + height * down]
}

export async function dragBy(
  page: Page,
  [x, y]: [number, number],
  right: number,
  down: number,
): Promise<void> {
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + right, y + down, { steps: 2 })
  await page.mouse.up()
}

/** Waits until the window is maximised, the scheme is shown and its undo history has begun. */
export async function editorReady(page: Page): Promise<void> {
  await page.waitForFunction(() => innerWidth > 1200)
  await page.locator('.director-editor-canvas .viewport').waitFor()
  while ((await editorState(page)).snapshot.snapshotLength < 1) await page.waitForTimeout(100)
}
