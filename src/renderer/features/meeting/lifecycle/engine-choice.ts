import { useStore } from '@/store'

const engines = [undefined, 'varizada', 'tencent', 'local'] as const

/** Sets `meetingSDK` by the service's provider number. An unknown number changes nothing. */
export function chooseEngine(provider = 0): void {
  const engine = engines[provider]
  if (engine) useStore().dispatch('setMeetingSDK', engine)
}
