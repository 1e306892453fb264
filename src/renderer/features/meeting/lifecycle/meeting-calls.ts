import { API } from '@/renderer/common/api'
import { callService, type CallResult } from '@/renderer/common/call-service'
import { untilAnswered, whileWanted } from '@/renderer/common/until-answered'
import type { ShareRequest } from '@/shared/endpoints/meeting'
import type { MeetingConfig } from '@/shared/records/meeting'
import { useStore } from '@/store'

/** The user is not told about these failures: the meeting goes on. */
export async function logged<Data>(name: string, call: Promise<CallResult<Data>>): Promise<CallResult<Data>> {
  const reply = await call
  if (!reply.ok) console.error(`[${name}] exception:%s`, reply.message)
  return reply
}

/** Undefined if the service has no configuration, and an empty one if the request fails. */
export async function getMeeting(liveCasterIdentityId?: string): Promise<MeetingConfig | undefined> {
  const reply = await logged(
    'getMeeting',
    callService('GET', API.get_meeting_config, { liveCasterIdentityId }),
  )
  return !reply.ok && reply.isNetworkError ? {} : (reply.data ?? undefined)
}

export const getDeviceStatus = async () =>
  (await logged('getDeviceStatus', callService('GET', API.get_speech_state))).data

export const requestEndInteractive = () =>
  logged('requestEndInteractive', callService('POST', API.end_interactive))

let lastPost: Promise<unknown> = Promise.resolve()

/** The service keeps what it hears last, so the posts about the user's own state must not overtake each other. */
function inTurn<Data>(name: string, post: (config: { timeout: number }) => Promise<CallResult<Data>>) {
  const reply = lastPost.then(() => logged(name, post({ timeout: 10_000 })))
  lastPost = reply
  return reply
}

export const postJoin = (devices: { audio: boolean; video: boolean }) =>
  inTurn('joinedMeeting', config => callService('POST', API.join_meeting, devices, config))

export async function postLeave(): Promise<void> {
  await inTurn('leavedChanel', config => callService('POST', API.leave_meeting, undefined, config))
}

export async function changeDeviceStatus(devices: { audio?: boolean; video?: boolean }): Promise<void> {
  await inTurn('changeDeviceStatus', config => callService('POST', API.manage_device, devices, config))
}

/** Counts what the service is told of the user's screen share. */
let shareTurn = 0

export async function startShare(share: ShareRequest): Promise<void> {
  shareTurn++
  await inTurn('startShare', config => callService('POST', API.start_share, share, config))
}

/** Until the service knows, whoever joins would get an empty share, also if the user has lost the meeting with the line. */
export async function endShare(): Promise<void> {
  const mine = ++shareTurn
  const { state } = useStore()
  const lessonId = state.lesson?.lessonId
  await untilAnswered(
    () => inTurn('endShare', config => callService('POST', API.end_share, undefined, config)),
    whileWanted(() => mine === shareTurn && state.lesson?.lessonId === lessonId),
  )
}
