/*
 * Opens the microphone, the camera and the screen and sends each as a producer over the transport
 * of the joined room. `attach` makes sending possible and `detach` ends it; in between, switching
 * on goes through `start` and switching off through `stop`. A record and its capture belong
 * together: `keep` sets both and `forget` clears both. `detach` doesn't wait in the queues of
 * operations, so an operation must check after its waits that its connection or record is still
 * the current one.
 */
import type { Device, ProducerOptions, Transport } from 'mediasoup-client/types'
import { markRaw } from 'vue'
import { captureCamera, captureScreen, listDevices, type Resolution } from '@/renderer/common/capture/capture'
import { useDeviceChoice } from '../devices/device-choice'
import { openMicrophone } from '../devices/microphone'
import { cameraOptions, microphoneOptions, screenOptions } from './encodings'
import {
  codecOf,
  type ProducerKey,
  type ProducerRecord,
  type RaiseEvent,
  type RoomOptions,
} from './room-types'
import type { SignallingChannel } from './signalling-channel'

/** A track with what frees its device. */
interface Capture {
  track: MediaStreamTrack
  close: () => void
}

export interface Sending {
  channel: SignallingChannel
  device: Device
  transport: Transport
}

/**
 * The cycle of `changeWebcamResolution`: from vga, three calls give hd, qvga and vga again.
 */
const nextResolution: Record<Resolution, Resolution> = { qvga: 'vga', vga: 'hd', hd: 'qvga' }

/**
 * Any label without "back" or "rear" counts as a front camera, an empty one included.
 */
const describeCamera = ({ label }: MediaStreamTrack) =>
  ({ deviceLabel: label, type: /back|rear/i.test(label) ? 'back' : 'front' }) as const

/** What the local user sends. The operations on one producer run in the order of their calls. */
export class RoomProducers {
  readonly records: Record<ProducerKey, ProducerRecord | null> = { audio: null, video: null, screen: null }
  /** Exists while the room is joined. */
  private sending?: Sending
  private readonly captures = new Map<ProducerKey, Capture>()
  private readonly queues = new Map<ProducerKey, Promise<unknown>>()
  private readonly choice = useDeviceChoice()
  private resolution: Resolution = 'vga'

  constructor(
    private readonly options: RoomOptions,
    private readonly raise: RaiseEvent,
  ) {}

  attach(sending: Sending): void {
    this.sending = sending
  }

  /** The transport has closed: frees the devices, without any event. */
  detach(): void {
    this.sending = undefined
    for (const key of [...this.captures.keys()]) this.forget(key)
  }

  enableLocalAudio(): Promise<boolean> {
    const open = () => openMicrophone({ mixesSystemAudio: true, onLost: () => void this.lose('audio') })
    return this.inTurn('audio', () => this.start('audio', open, () => microphoneOptions(this.options)))
  }

  enableWebcam(): Promise<boolean> {
    const open = () => this.openCamera()
    return this.inTurn('video', () => this.start('video', open, isVP9 => cameraOptions(this.options, isVP9)))
  }

  enableShare(sourceId?: string): Promise<boolean> {
    return this.inTurn('screen', async () => {
      // `start` keeps a producer that exists, so the old share has to go before another source can
      // be sent. Both steps are one turn, so no other operation on the screen comes between them.
      await this.stop('screen')
      // Without a source the call amounts to switching the share off.
      if (!sourceId) return false
      const open = async () => this.watchTrack('screen', await captureScreen(sourceId))
      return this.start('screen', open, isVP9 => screenOptions(this.options, isVP9))
    })
  }

  disable(key: ProducerKey): Promise<void> {
    return this.inTurn(key, () => this.stop(key))
  }

  async setMicPaused(paused: boolean): Promise<void> {
    const producer = this.records.audio?.producer
    if (!producer) return
    // The local producer goes first, so the microphone falls silent without waiting for the
    // server.
    if (paused) producer.pause()
    else producer.resume()
    const method = paused ? 'pauseProducer' : 'resumeProducer'
    await this.sending?.channel.request(method, { producerId: producer.id })
  }

  async changeWebcam(): Promise<void> {
    const cameras = await listDevices('videoinput')
    const position = cameras.findIndex(({ deviceId }) => deviceId === this.choice.video)
    // With three cameras, position 2 leads to (2 + 1) % 3 = 0, the first one again. A chosen
    // device that isn't listed has position -1 and also leads to the first. Without cameras the
    // index is NaN and `next` is undefined.
    const next = cameras[(position + 1) % cameras.length]
    if (!next || !this.records.video) throw new Error('no webcam devices, or the camera is off')
    this.resolution = 'vga'
    // The room client watches this choice and will call `followCameraChoice`. Its turn comes after
    // the reopening below, when a camera that is on the chosen device is left alone.
    this.choice.video = next.deviceId
    await this.reopenCamera()
  }

  changeWebcamResolution(): Promise<void> {
    this.resolution = nextResolution[this.resolution]
    return this.reopenCamera()
  }

  /** Moves a running camera to the chosen device, unless it is on that one already. */
  async followCameraChoice(): Promise<void> {
    const deviceId = this.choice.video
    // The comparison runs when the turn comes, so it sees the track that earlier operations have
    // left behind.
    await this.reopenCamera(track => track.getSettings().deviceId !== deviceId)
  }

  private reopenCamera(isNeeded = (_track: MediaStreamTrack) => true): Promise<void> {
    return this.inTurn('video', async () => {
      const record = this.records.video
      if (!record || !isNeeded(record.track)) return
      // Many cameras can't be opened twice.
      record.track.stop()
      let capture: Capture | undefined
      try {
        capture = await this.openCamera()
        const { track } = capture
        await record.producer.replaceTrack({ track })
        // `detach` may have dropped the record during the waits. The new capture then has no owner
        // and is freed here.
        if (this.records.video !== record) return capture.close()
        // The old capture is replaced without being closed, since its track was stopped above.
        // `keep` also raises `localVideoAvailable` again, which hands the new track to the
        // listeners.
        this.keep('video', { ...record, track }, capture)
      } catch (error) {
        capture?.close()
        console.error('[changeWebcam] exception:%s', error)
        // Must not be awaited: `lose` queues behind this very operation, and each would wait for
        // the other for ever.
        if (this.records.video === record) void this.lose('video')
      }
    })
  }

  private async openCamera(): Promise<Capture> {
    return this.watchTrack('video', await captureCamera(this.choice.video, this.resolution))
  }

  private watchTrack(key: ProducerKey, track: MediaStreamTrack): Capture {
    // Fires when the source ends by itself, as with an unplugged camera, but not after a call of
    // `stop()`. Switching off therefore doesn't lead to `lose`.
    track.onended = () => void this.lose(key)
    return { track, close: () => track.stop() }
  }

  private inTurn<Result>(key: ProducerKey, operation: () => Promise<Result>): Promise<Result> {
    // Passed for both outcomes, so that a rejected operation doesn't block those behind it.
    const result = (this.queues.get(key) ?? Promise.resolve()).then(operation, operation)
    this.queues.set(key, result)
    return result
  }

  private async start(
    key: ProducerKey,
    open: () => Promise<Capture>,
    optionsFor: (isVP9: boolean) => ProducerOptions,
  ): Promise<boolean> {
    // Switching on twice opens no second device and counts as success.
    if (this.records[key]) return true
    const { sending } = this
    if (!sending) throw new Error('The room is not joined')
    let capture: Capture | undefined
    try {
      const kind = key === 'audio' ? 'audio' : 'video'
      if (!sending.device.canProduce(kind)) throw new Error(`cannot produce ${kind}`)
      // Stands for the codec that video will be sent with: if VP9 is first in the list, the VP9
      // encodings are built. The options for audio ignore it.
      const codec = sending.device.rtpCapabilities.codecs?.find(each => each.kind === 'video')
      capture = await open()
      const { track } = capture
      const options = optionsFor(codec?.mimeType.toLowerCase() === 'video/vp9')
      const producer = await sending.transport.produce({ track, ...options })
      // The room may have dropped, and even been joined again, during the waits. Comparing the
      // object itself notices both cases.
      if (this.sending !== sending) throw new Error('The transport closed')
      this.keep(key, { id: producer.id, producer, codec: codecOf(producer.rtpParameters), track }, capture)
      return true
    } catch (error) {
      capture?.close()
      // A connection lost on the way says nothing about the device, so the caller gets a rejection
      // and no `captureFailed` is raised. A device or producer that fails while the room is joined
      // gives that event and false.
      if (this.sending !== sending) throw new Error('The room is not joined', { cause: error })
      console.error(`[produce ${key}] exception:%s`, error)
      this.raise('captureFailed', { key, error })
      return false
    }
  }

  private keep(key: ProducerKey, record: ProducerRecord, capture: Capture): void {
    if (key === 'video') Object.assign(record, describeCamera(record.track))
    if (key === 'screen') record.type = 'share'
    // Records end up in the store, whose proxies would break the library's objects.
    this.records[key] = markRaw(record)
    this.captures.set(key, capture)
    if (key === 'video') this.raise('localVideoAvailable', { available: true, videoProduce: record })
  }

  private async stop(key: ProducerKey): Promise<void> {
    const record = this.records[key]
    if (!record) return
    // Closes the producer and frees the device before the server is asked, so the local side is
    // off even if the request fails.
    this.forget(key)
    if (key === 'video') this.raise('localVideoAvailable', { available: false, videoProduce: record })
    try {
      await this.sending?.channel.request('closeProducer', { producerId: record.id })
      if (key === 'screen') this.raise('userSubStreamAvailable', { available: false, screenProduce: record })
    } catch {
      // The server drops a peer's producers with its socket.
    }
  }

  private async lose(key: ProducerKey): Promise<void> {
    // Waits its turn, so a start or reopening that is under way finishes before the producer is
    // closed. The event follows once that is done.
    await this.disable(key)
    this.raise('captureLost', { key })
  }

  private forget(key: ProducerKey): void {
    this.records[key]?.producer.close()
    this.records[key] = null
    this.captures.get(key)?.close()
    this.captures.delete(key)
  }
}
