/*
 * Shares one set of listeners among the views that can control the live. The first `subscribe`
 * attaches them and the last `unsubscribe` detaches them; in between, commands and storage events
 * go to the newest subscriber, while the two `shm` requests are answered without one.
 */
import { bridge } from '@/renderer/common/bridge'
import type { BusMessages } from '@/renderer/common/bus-messages'
import { eventBus } from '@/renderer/common/event-bus'
import { getCameraShmId, getMixShmId } from './floating-camera'

export interface Subscriber {
  execCommand(message: BusMessages['LIVE_SETTING']): void
  onStorageChange(event: StorageEvent): void
  onCameraClosed(): void
}

/** Views overlap while the start dialog hands over to the actions bar. Only the newest acts. */
let subscribers: Subscriber[] = []
let stopListening = () => {}

function listen(): () => void {
  // The newest view is looked up at each event, so a handover needs no new listeners.
  const onStorage = (event: StorageEvent) => subscribers.at(-1)?.onStorageChange(event)
  window.addEventListener('storage', onStorage)
  const stops = [
    eventBus.on('LIVE_SETTING', message => subscribers.at(-1)?.execCommand(message)),
    bridge.on('get-camera-shm', getCameraShmId),
    bridge.on('get-mix-shm', getMixShmId),
    bridge.on('live-avatar-closed', () => subscribers.at(-1)?.onCameraClosed()),
    () => window.removeEventListener('storage', onStorage),
  ]
  return () => stops.forEach(stop => stop())
}

export function subscribe(subscriber: Subscriber): void {
  if (!subscribers.length) stopListening = listen()
  // Subscribing again moves a view to the end instead of listing it twice.
  subscribers = [...subscribers.filter(other => other !== subscriber), subscriber]
}

export function unsubscribe(subscriber: Subscriber): void {
  // A repeated call must not stop the listeners a second time.
  if (!subscribers.includes(subscriber)) return
  subscribers = subscribers.filter(other => other !== subscriber)
  if (!subscribers.length) stopListening()
}
