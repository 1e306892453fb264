import { afterEach, expect, it, vi } from 'vitest'
import { startWindows } from '../../test/support/main-process'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

it('takes what lies beside the presentation off the slides until the show has ended', async () => {
  const { pass } = await startWindows({ system: 'darwin' })
  const { clearForShow, restoreAfterShow } = await import('./authoring')
  const { exerciseLibWindow, userCardWindow } = await import('./windows/authoring-windows')
  const { assistantToolbarWindow } = await import('./windows/assistant-windows')
  const all = [exerciseLibWindow, assistantToolbarWindow, userCardWindow]
  const shown = () => all.map(({ isVisible }) => isVisible())
  exerciseLibWindow.show()
  assistantToolbarWindow.show()
  await pass(2000)
  expect(shown()).toEqual([true, true, false])
  clearForShow('PowerPoint')
  expect(shown()).toEqual([false, false, false])
  // Its text is no longer selected.
  assistantToolbarWindow.hide()
  // The teacher goes on with a PDF, so PowerPoint's show ends.
  clearForShow('lesson page')
  restoreAfterShow('PowerPoint')
  expect(shown()).toEqual([false, false, false])
  restoreAfterShow('lesson page')
  expect(shown()).toEqual([true, false, false])
})
