import { API } from '@/renderer/common/api'
import { callService, type CallResult } from '@/renderer/common/call-service'
import type { ShareRequest } from '@/shared/endpoints/meeting'
import type { MeetingConfig } from '@/shared/records/meeting'

/** The user is not told about these failures: the meeting goes on. */
export async function logged<Data>(name: string, call: Promise<CallResult<Data>>): Promise<CallResult<Data>> {
  const reply = await call
  if (!reply.ok) console.error(`[${name}] exception:%s`, reply.message)
  return reply
}

/** Undefined if the service has no configuration, and an empty one if the request fails. */
export async function getMeeting(): Promise<MeetingConfig | undefined> {
  const reply = await logged('getMeeting', callService('GET', API.get_meeting_config))
  return !reply.ok && reply.isNetworkError ? {} : (reply.data ?? undefined)
}

export const getDeviceStatus = async () =>
  (await logged('getDeviceStatus', callService('GET', API.get_speech_state))).data

export const requestEndInteractive = async () =>
  Boolean((await logged('requestEndInteractive', callService('POST', API.end_interactive))).data)

export async function changeDeviceStatus(devices: { audio?: boolean; video?: boolean }): Promise<void> {
  await logged('changeDeviceStatus', callService('POST', API.manage_device, devices))
}

export async function startShare(share: ShareRequest): Promise<void> {
  await logged('startShare', callService('POST', API.start_share, share))
}

export async function endShare(): Promise<void> {
  await logged('endShare', callService('POST', API.end_share))
}
