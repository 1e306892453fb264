/** The key that signs the meetings' tokens. It admits to every meeting, so it is kept from the programs we start. */
import { deployment } from '@/shared/deployment'

const variable = deployment.sfu.tokenKeyVariable
let key: string | undefined

/** Call it before anything is started that would inherit the environment. */
export function takeMeetingKey(): void {
  key = process.env[variable]
  delete process.env[variable]
}

export function meetingKey(): string {
  if (!key) throw new Error(`${variable} is not set`)
  return key
}

/** For the client's own next process. */
export function passOnMeetingKey(): void {
  if (key) process.env[variable] = key
}
