/*
 * Holds the latest insertion report and shows it in a transparent, frameless window over the
 * primary display. A new page gets the report through its address query, an open one through a
 * message.
 */
import type { InsertionReport } from '@/shared/records/questions'
import { screen } from '@/shell'
import { windowModule } from './window-module'

/** The newest report. */
let report: InsertionReport = {}

const tip = windowModule({
  name: 'mac-problem-tip',
  key: 'AIMacOSProblemTipWin',
  closesOnCrash: true,
  window: () => ({
    ...screen.getPrimaryDisplay().bounds,
    title: '一键出题',
    frame: false,
    transparent: true,
    hasShadow: false,
    alwaysOnTop: true,
    skipTaskbar: true,
  }),
  address: () => ({ page: 'teacher', route: 'mac-problem-tip', query: { ...report } }),
})

/** Over PowerPoint on macOS while the add-in inserts questions. */
export const aiProblemTipWindow = Object.assign(tip, {
  show(newest: InsertionReport): void {
    const { code = 0, opid = '', done = 0, total = 0, failedmsg = '' } = newest
    // A field missing from the new report falls back to its default, not to its previous value.
    report = { code, opid, done, total, failedmsg }
    // The query is built from the stored report, so the assignment has to come before this.
    if (!tip.win) return void tip.create()
    tip.win.show()
    this.updateProgress()
  },
  updateProgress: () => tip.send('ai-problems-tip-msg', report),
})
