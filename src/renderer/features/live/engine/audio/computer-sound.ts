import { bridge } from '@/renderer/common/bridge'
import { captureRawMicrophone, captureSystemAudio, listDevices } from '@/renderer/common/capture/capture'

/** macOS can capture its own sound only through a virtual sound card, which then is an input as well. */
export async function findVirtualSoundCard(): Promise<string | undefined> {
  const inputs = await listDevices('audioinput')
  return inputs.find(({ deviceName }) => /^(Soundflower|BlackHole)\b/.test(deviceName))?.deviceId
}

export async function captureComputerSound(): Promise<MediaStreamTrack> {
  if (bridge.platform !== 'darwin') return captureSystemAudio()
  const deviceId = await findVirtualSoundCard()
  if (!deviceId) throw new Error('no virtual sound card')
  return captureRawMicrophone(deviceId)
}
