/*
 * Shows, feeds and closes the question window as the add-in asks, each message going straight to
 * aiProblemsWindow.
 */
import { aiProblemsWindow } from '../windows/ai-problems-window'
import type { AddinHandlers } from './global-events'

let closing: NodeJS.Timeout | undefined

/** The add-in's messages for the question window. */
export const questionMessages: AddinHandlers = {
  onekeysetquestions({ action, path, cards }) {
    if (action === 'show') {
      // A close still waiting on its timer would otherwise shut the window that this show has just
      // asked for.
      clearTimeout(closing)
      aiProblemsWindow.show(path)
    } else if (action === 'update' && cards) aiProblemsWindow.send('ai-problems-update', cards)
  },
  onekeyprogress: progress => aiProblemsWindow.send('ai-problems-update-progress', progress),
  closeonekeywnd({ hwnd, stoptasks }) {
    if (!hwnd) return
    if (stoptasks) void aiProblemsWindow.stopAndClose()
    else closing = setTimeout(() => aiProblemsWindow.close())
  },
}
