/*
 * Checks on both systems that windows beside a presentation stay hidden while anyone shows slides,
 * and come back afterwards only if they are still wanted. The reports go through the store, as the
 * add-in's would, and the lesson page's part goes through its channel.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { startWindows } from '../../test/support/main-process'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

const systems = [
  { system: 'win32', message: 'setAddinMsg' },
  { system: 'darwin', message: 'setMacAddinMsg' },
] as const

it.each(systems)(
  'on $system, what lies beside the presentation is off the slides until the show has ended',
  async ({ system, message }) => {
    const { lumo, pass, send } = await startWindows({ system })
    const { exerciseLibWindow, userCardWindow } = await import('./windows/authoring-windows')
    const { assistantToolbarWindow } = await import('./windows/assistant-windows')
    const all = [exerciseLibWindow, assistantToolbarWindow, userCardWindow]
    const shown = () => all.map(({ isVisible }) => isVisible())
    const report = (op: 'beginslideshow' | 'showfinished') =>
      lumo.store.dispatch(message, { op, lessonid: 1, presentation: 1 })
    exerciseLibWindow.show()
    assistantToolbarWindow.show()
    await pass(2000)
    expect(shown()).toEqual([true, true, false])
    report('beginslideshow')
    expect(shown()).toEqual([false, false, false])
    // Its text is no longer selected.
    assistantToolbarWindow.hide()
    // The teacher goes on with a PDF, so PowerPoint's show ends.
    await send('covers-presentation', true)
    // PowerPoint is no longer a presenter, but the lesson page still is, so nothing comes back
    // until it has finished too.
    report('showfinished')
    expect(shown()).toEqual([false, false, false])
    await send('covers-presentation', false)
    expect(shown()).toEqual([true, false, false])

    // This one's page is still loading.
    userCardWindow.show()
    report('beginslideshow')
    await pass(2000)
    expect(shown()).toEqual([false, false, false])
    // PowerPoint has crashed.
    lumo.store.dispatch('setAllPresentation', { currPath: '', list: [] })
    // An empty list ends PowerPoint's show without a showfinished. The user card, asked for before
    // the show, now appears for the first time.
    expect(shown()).toEqual([true, false, true])
  },
)
