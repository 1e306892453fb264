/** What the lesson page ends before its window closes: a request that it makes while closing doesn't get out. */
import { InteractiveStatus, LessonType, teaches } from '@/shared/constants'
import type { BrowserWindow } from '@/shell'
import { lumo } from '../lumo'
import { askToEndDirector } from './director-windows'

const longestWait = 5000

/** `ask` has the page end it. `end` resolves when the page has told the service, or after 5 s. */
function activity(runs: () => boolean, ask: () => void, resume = () => {}) {
  let answered = () => {}
  const end = () =>
    new Promise<void>(resolve => {
      answered = resolve
      setTimeout(resolve, longestWait)
      ask()
    })
  return { runs, end, resume, onEnded: () => answered() }
}

const changeMeeting = (status: InteractiveStatus, devices = {}) =>
  lumo.store.dispatch('changeMeeting', { status, ...devices })

export const meeting = activity(
  () => lumo.store.state.meeting.status === InteractiveStatus.START,
  () => changeMeeting(InteractiveStatus.HONGUP, { audio: false, video: false }),
  // The teacher's page has no join button, so it returns to its meeting by itself, with both devices off.
  () => {
    const isOut = lumo.store.state.meeting.status === InteractiveStatus.HONGUP
    if (isOut && lumo.main.mode === 'teacher') changeMeeting(InteractiveStatus.START)
  },
)

export const live = activity(
  () => {
    const { lesson, role } = lumo.store.state
    // A student's lesson can have that type too.
    return lesson?.type === LessonType.LIVE && teaches(role)
  },
  () => lumo.main.send('end-live'),
)

/** What was asked to end. It is asked only once, as it may fail to. */
const asked = new Set<object>()

/** The main window closes by itself after the wait, unless a second start brings it back meanwhile. */
export function waitsToClose(win: BrowserWindow): boolean {
  if (askToEndDirector()) return true
  const running = [meeting, live].find(each => each.runs() && !asked.has(each))
  if (!running) {
    asked.clear()
    return false
  }
  asked.add(running)
  lumo.main.hide()
  void running.end().then(() => {
    if (!running.runs()) asked.delete(running)
    if (win.isDestroyed()) return
    if (!lumo.main.isShown() || lumo.willQuitApp) return win.close()
    asked.clear()
    running.resume()
  })
  return true
}
