import { app } from '@/shell'
import { relaunchArguments } from './command-line'
import { passOnMeetingKey } from './meeting-key'

/** Starts the client again once it has quit. */
export function relaunchAfterQuit(): void {
  passOnMeetingKey()
  app.relaunch({ args: relaunchArguments(process.argv) })
}
