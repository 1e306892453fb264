import { InteractiveStatus } from '@/shared/constants'
import { lumo } from './lumo'

const timeout = 5000

let onLeft = () => {}

export const isInMeeting = () => lumo.store.state.meeting.status === InteractiveStatus.START

/** Has the lesson page leave the meeting. Resolves when the service has been told, or after 5 s. */
export function hangUp(): Promise<void> {
  return new Promise(resolve => {
    onLeft = resolve
    setTimeout(resolve, timeout)
    lumo.store.dispatch('changeMeeting', { status: InteractiveStatus.HONGUP, audio: false, video: false })
  })
}

/** The teacher's page has no join button, so it returns to its meeting by itself, with both devices off. */
export function rejoin(): void {
  if (lumo.store.state.meeting.status !== InteractiveStatus.HONGUP) return
  lumo.store.dispatch('changeMeeting', { status: InteractiveStatus.START })
}

export const handleMeetingLeft = () => onLeft()
