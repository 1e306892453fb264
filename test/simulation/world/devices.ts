import type { Clock } from './clock'

export type DeviceKind = 'camera' | 'microphone'

export interface Device {
  id: string
  kind: DeviceKind
}

/** Whatever a program captures: a device's picture or sound, or what the computer itself shows or plays. */
export interface Capture {
  source: DeviceKind | 'screen' | 'sound'
  /** The page's. */
  window: object
  /** The device has gone. */
  onLost(): void
}

/** The cameras and microphones of a computer, and who uses them. */
export class Devices {
  plugged: Device[] = [
    { id: 'built-in camera', kind: 'camera' },
    { id: 'built-in microphone', kind: 'microphone' },
  ]
  private readonly captures = new Map<Capture, Device | undefined>()
  private readonly listeners = new Set<() => void>()

  constructor(private readonly clock: Clock) {}

  /** Whether this page uses it. */
  isOn = (source: Capture['source'], window?: object): boolean =>
    [...this.captures.keys()].some(one => one.source === source && one.window === window)

  plug(device: Device): void {
    this.plugged.push(device)
    this.tell()
  }

  unplug(id: string): void {
    this.plugged = this.plugged.filter(device => device.id !== id)
    for (const [capture, device] of this.captures) if (device?.id === id) capture.onLost()
    this.tell()
  }

  /** Returns what ends it. */
  open(capture: Capture, device?: Device): () => void {
    this.captures.set(capture, device)
    return () => void this.captures.delete(capture)
  }

  /** Calls back after each change. Returns what ends that. */
  watch(listener: () => void): () => void {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  private tell(): void {
    for (const listener of this.listeners) this.clock.after(100, listener)
  }
}
