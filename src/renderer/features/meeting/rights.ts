/** What the teacher lets the user do in the meeting. */
import { useStore } from '@/store'

/** Bans 1 and 2 bind everybody; 3 and 4 spare observing teachers. */
export const bansMicrophone = (ban: number): boolean =>
  [1, 2].includes(ban) || ([3, 4].includes(ban) && !useStore().state.student.observerMode)

export const bansCamera = (ban: number): boolean => bansMicrophone(ban) && ban % 2 === 0

/** The change of the meeting record that switches off what a ban covers. */
export const devicesUnder = (ban: number) => ({
  ...(bansMicrophone(ban) && { audio: false }),
  ...(bansCamera(ban) && { video: false }),
})

export function hasShareScreenPerm(): boolean {
  const { meeting, student } = useStore().state
  return [2, 3].includes(meeting.fssState) || (meeting.fssState === 1 && student.observerMode)
}
