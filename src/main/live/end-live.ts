import { LessonType } from '@/shared/constants'
import type { BrowserWindow } from '@/shell'
import { notify } from '../channels/answer'
import { lumo } from '../lumo'

const timeout = 5000

let onEnded = () => {}

export const isBroadcasting = () => lumo.store.state.lesson?.type === LessonType.LIVE

/** Has the lesson page end its live. Resolves when the service has been told, or after 5 s. */
export function endLive(win: BrowserWindow): Promise<void> {
  return new Promise(resolve => {
    onEnded = resolve
    setTimeout(resolve, timeout)
    notify(win, 'end-live')
  })
}

export const handleLiveEnded = () => onEnded()
