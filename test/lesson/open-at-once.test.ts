/*
 * Opens the lesson's floating panels in several orders over a slide and a small meeting, and
 * checks that no button ends up underneath something else. Panels are opened and closed by
 * dispatching store actions, and each is awaited before the next one opens, so the order in the
 * table is the order on screen.
 */
import { danmuwndStates } from '@/shared/constants'
import { expect, it } from '../support/fixtures'
import { cameraArgs } from '../support/media'
import { startMeeting } from '../support/meeting'
import { dispatchInPage } from '../support/page-store'
import { showPdf } from '../support/slides'

const { OPENED, CLOSED } = danmuwndStates
/**
 * Ties each panel to the action that shows it and the values that open and close it. The danmus
 * panel takes a status constant where the others take a boolean.
 */
const panels = {
  danmus: { selector: '.lesson-danmus', action: 'setDanmuWindowStatus', open: OPENED, closed: CLOSED },
  invitation: { selector: '.invitation-qr', action: 'setVisibleQR', open: true, closed: false },
  members: { selector: '.lesson-members', action: 'setVisibleMembers', open: true, closed: false },
  rollcall: { selector: '.rollcall', action: 'setVisibleRollcall', open: true, closed: false },
}

it('opens nothing unseen behind something else', async ({ rig, school }) => {
  const inLesson = await rig.inLesson({ args: await cameraArgs('red') })
  const { page } = inLesson
  await page.setViewportSize({ width: 1220, height: 768 })
  await showPdf(inLesson)
  await startMeeting(inLesson, school, 2)
  const participants = '.meeting-layouts.floating'
  await page.locator(participants).waitFor()
  // Its texts are the longer ones.
  await inLesson.dispatch('setNormalSet', { lang: 'en', langHasChange: 1 })

  /** The buttons that something else lies over. */
  const covered = (selector: string) =>
    page
      .locator(selector)
      .locator(':not(li) > button')
      .evaluateAll(buttons =>
        buttons
          .filter(button => {
            const { x, y, width, height } = button.getBoundingClientRect()
            // A width of 0 means the button isn't laid out, so it is skipped. Otherwise the
            // element at its centre must be the button or something inside it: at x 100 and width
            // 40, the point tested is 120. A centre outside the viewport finds no element and
            // counts as covered.
            return width && !button.contains(document.elementFromPoint(x + width / 2, y + height / 2))
          })
          .map(button => button.outerHTML),
      )

  for (const { opened, isSmall = false, also = [participants] } of [
    { opened: ['members', 'invitation', 'danmus'] },
    { opened: ['rollcall', 'danmus', 'invitation'], isSmall: true },
    // The participants wait below it.
    { opened: ['danmus', 'invitation', 'rollcall'], also: [] },
  ] satisfies { opened: (keyof typeof panels)[]; isSmall?: boolean; also?: string[] }[]) {
    const shown = opened.map(name => panels[name])
    await dispatchInPage(inLesson, 'setIsSmallRollcall', isSmall)
    for (const { selector, action, open } of shown) {
      await dispatchInPage(inLesson, action, open)
      await page.locator(`${selector} button`).first().waitFor()
    }
    for (const selector of [...shown.map(panel => panel.selector), ...also])
      await expect.poll(() => covered(selector)).toEqual([])
    // Closes everything again so that the next order starts without panels from this one.
    for (const { action, closed } of shown) await dispatchInPage(inLesson, action, closed)
  }
})
