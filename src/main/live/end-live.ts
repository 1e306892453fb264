import { LessonType, teaches } from '@/shared/constants'
import type { BrowserWindow } from '@/shell'
import { notify } from '../channels/answer'
import { lumo } from '../lumo'

const timeout = 5000

let onEnded = () => {}

/** A student's lesson can have that type too. */
export function isBroadcasting(): boolean {
  const { lesson, role } = lumo.store.state
  return lesson?.type === LessonType.LIVE && teaches(role)
}

/** Has the lesson page end its live. Resolves when the service has been told, or after 5 s. */
export function endLive(win: BrowserWindow): Promise<void> {
  return new Promise(resolve => {
    onEnded = resolve
    setTimeout(resolve, timeout)
    notify(win, 'end-live')
  })
}

export const handleLiveEnded = () => onEnded()
