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
    lumo.store.dispatch('changeMeeting', { status: InteractiveStatus.HONGUP })
  })
}

export const handleMeetingLeft = () => onLeft()
