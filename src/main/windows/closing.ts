/** What the lesson page ends before its window closes: a request that it makes while closing doesn't get out. */
import { InteractiveStatus, LessonType, teaches } from '@/shared/constants'
import type { BrowserWindow } from '@/shell'
import { lumo } from '../lumo'
import { askToEndDirector } from './director-windows'

const longestWait = 5000

function isOnAir(): boolean {
  const { lesson, meeting, role } = lumo.store.state
  // A student's lesson can have that type too.
  return meeting.status === InteractiveStatus.START || (lesson?.type === LessonType.LIVE && teaches(role))
}

export let onAirEnded = () => {}

/** Resolves when the page has told the service, or after 5 s. The page knows that it is seen again by the same notice. */
export function endOnAir(): Promise<void> {
  return new Promise(resolve => {
    onAirEnded = resolve
    setTimeout(resolve, longestWait)
    lumo.main.send('in-background', true)
  })
}

/** It is asked only once, as it may fail to. */
let hasAsked = false

/** The main window closes by itself after the wait, unless a second start brings it back meanwhile. */
export function waitsToClose(win: BrowserWindow): boolean {
  if (askToEndDirector()) return true
  const waits = isOnAir() && !hasAsked
  hasAsked = waits
  if (!waits) return false
  lumo.main.hide()
  void endOnAir().then(() => {
    if (win.isDestroyed()) return
    if (!lumo.main.isShown() || lumo.willQuitApp) return win.close()
    hasAsked = false
  })
  return true
}
