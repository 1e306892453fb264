/*
 * Keeps a recorder running and hands its sound to the caller. `startMicrophone` comes first: it
 * settles access, starts the recorder if there is an input, and then listens for device changes.
 * Those changes and a loss reported by the recorder share one guarded handler, which looks for an
 * input again and either reopens the recorder or stops it and reports a failure. `microphoneReady`
 * decides whether reopening is a first start or a switch to the default device.
 */
import { onScopeDispose, ref } from 'vue'
import { bridge } from '@/renderer/common/bridge'
import { useTimers } from '@/renderer/common/use-timers'
import { MicrophoneRecorder, type SoundChunk } from './microphone-recorder'

/** A plugged device reports several changes at once. */
const deviceChangeGuard = 2000

async function hasMicrophone(): Promise<boolean> {
  // A failed enumeration counts as having no microphone.
  const devices = await navigator.mediaDevices.enumerateDevices().catch(() => [])
  return devices.some(({ kind }) => kind === 'audioinput')
}

/** Opens the microphone once, so that the system asks the teacher for access. */
async function askForAccess(): Promise<boolean> {
  try {
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true })
    // The stream served only to ask; its tracks would keep the device in use.
    for (const track of stream.getTracks()) track.stop()
    return true
  } catch (error) {
    logFailure(error)
    return false
  }
}

function logFailure(error: unknown): void {
  const { name, message } = error as Error
  console.error('microphone:', name, message)
}

/** Keeps a microphone open, whatever is plugged in or out. */
export function useMicrophone(handlers: {
  onSound: (chunk: SoundChunk) => void
  /** The first start succeeded. */
  onReady: () => Promise<void>
  onFailure: () => void
}) {
  /** A recorder start has succeeded. */
  const microphoneReady = ref(false)
  const recorder = new MicrophoneRecorder({ sampleBits: 16, sampleRate: 16000 })
  recorder.onprogress = handlers.onSound
  recorder.onlost = () => void onDeviceChange()
  const timers = useTimers()
  let isGuarded = false
  let hasChangedSince = false

  async function open(deviceId?: string): Promise<void> {
    try {
      await (deviceId ? recorder.changeMicrophone(deviceId) : recorder.start())
    } catch (error) {
      logFailure(error)
      // A failed switch leaves the flag set, so a later success does not run `onReady` again.
      if (!deviceId) microphoneReady.value = false
      return handlers.onFailure()
    }
    const isFirst = !microphoneReady.value
    microphoneReady.value = true
    if (isFirst) await handlers.onReady()
  }

  async function startIfPresent(): Promise<void> {
    if (await hasMicrophone()) return open(microphoneReady.value ? 'default' : undefined)
    recorder.stop()
    handlers.onFailure()
  }

  async function onDeviceChange(): Promise<void> {
    // Set before the guard is checked, so that a change during the pause is remembered for the
    // timer.
    hasChangedSince = true
    if (isGuarded) return
    isGuarded = true
    timers.after(deviceChangeGuard, () => {
      isGuarded = false
      // A cable that was pulled and plugged in again at once.
      if (hasChangedSince && !recorder.isRecording) void onDeviceChange()
    })
    // Cleared before the start is awaited: a change that arrives meanwhile still counts when the
    // guard ends.
    hasChangedSince = false
    await startIfPresent()
  }

  async function startMicrophone(): Promise<void> {
    const access = await bridge
      .invoke('check-media-access-permission', { type: 'microphone' })
      .catch(() => 'unknown')
    // A check that failed gives 'unknown', and then opening the microphone decides.
    if (access === 'granted' || (await askForAccess())) await startIfPresent()
    else handlers.onFailure()
    // Also when there is no microphone yet.
    navigator.mediaDevices.addEventListener('devicechange', onDeviceChange)
  }

  function closeMicrophone(): void {
    navigator.mediaDevices.removeEventListener('devicechange', onDeviceChange)
    recorder.destroy()
  }
  onScopeDispose(closeMicrophone)

  return { microphoneReady, startMicrophone, closeMicrophone, changeMicrophone: open }
}
