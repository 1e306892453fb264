/** A page's cameras, microphones and captured screens. Their pictures and sounds are empty. */
import type { DOMWindow } from 'jsdom'
import type { Capture, Device, Devices } from '../world/devices'
import type { Timers } from '../world/timers'
import { silent } from './missing'

const kinds = { camera: 'videoinput', microphone: 'audioinput' } as const

/** The system takes its time to open a device. */
const openingTime = 150

/**
 * A plain string as `deviceId` is no more than a wish: `open` enforces an id under `exact` alone.
 * The content of `mandatory` isn't read; that it's there asks for the screen or its sound.
 */
type Wanted = boolean | { deviceId?: string | { exact?: string }; mandatory?: object }

/** Returns what stops them all, as when the page goes. */
export function addMedia(window: DOMWindow, timers: Timers, devices: Devices): () => void {
  const { EventTarget, Event, DOMException, navigator } = window
  // The tracks not yet stopped. Each holds an open device, which the function returned at the end
  // has to release.
  const live = new Set<Track>()
  const pause = (milliseconds: number) => new Promise<void>(done => timers.setTimeout(done, milliseconds))

  class Track extends EventTarget {
    readyState: 'live' | 'ended' = 'live'
    enabled = true
    muted = false
    onended: ((event: Event) => void) | null = null
    readonly id = 'track'
    readonly label: string
    readonly kind: 'audio' | 'video'
    private readonly release: () => void

    /**
     * A track opens its device as it is made, so whoever makes one must see that it's stopped.
     * Without a device, as for a screen, the label is the source itself.
     */
    constructor(
      private readonly source: Capture['source'],
      private readonly device?: Device,
    ) {
      super()
      this.kind = source === 'camera' || source === 'screen' ? 'video' : 'audio'
      this.label = device?.id ?? source
      this.release = devices.open({ source, window, onLost: () => this.lose() }, device)
      live.add(this)
    }

    /**
     * Gives no event, because the page itself has asked for this. `lose` adds one.
     */
    stop(): void {
      this.readyState = 'ended'
      this.release()
      live.delete(this)
    }

    /** Only an end that the page hasn't asked for is an event. */
    private lose(): void {
      // The state is "ended" before the listeners hear of it, and they run in a later turn, not
      // within the call that lost the device.
      this.stop()
      timers.setTimeout(() => {
        const event = new Event('ended')
        this.onended?.(event)
        this.dispatchEvent(event)
      })
    }

    /**
     * A copy opens the device once more and has a release of its own, so stopping one of the two
     * leaves the other live.
     */
    clone = () => new Track(this.source, this.device)
    getSettings = () => ({ deviceId: this.device?.id, width: 1280, height: 720 })
    getConstraints = () => ({})
    applyConstraints = async () => {}
  }

  class MediaStream extends EventTarget {
    readonly id = 'stream'
    private tracks: Track[]
    constructor(tracks: Track[] | MediaStream = []) {
      super()
      // The list is copied, but the tracks in it are shared: adding one to a stream made from
      // another leaves the first as it was, while stopping a track ends it in both.
      this.tracks = [...(tracks instanceof MediaStream ? tracks.getTracks() : tracks)]
    }
    /**
     * Hands out a copy, so a page can remove tracks while it loops over them.
     */
    getTracks = () => [...this.tracks]
    getAudioTracks = () => this.tracks.filter(({ kind }) => kind === 'audio')
    getVideoTracks = () => this.tracks.filter(({ kind }) => kind === 'video')
    addTrack = (track: Track) => void this.tracks.push(track)
    removeTrack = (track: Track) => void (this.tracks = this.tracks.filter(one => one !== track))
  }

  function open(kind: Device['kind'], wanted: Wanted): Track {
    // Has to come before the search, since a captured screen or its sound is no plugged device and
    // would not be found there.
    if (typeof wanted === 'object' && wanted.mandatory)
      return new Track(kind === 'camera' ? 'screen' : 'sound')
    const id = typeof wanted === 'object' ? wanted.deviceId : undefined
    const exact = typeof id === 'object' ? id.exact : undefined
    // Beside its own id, the system's choice has this one.
    const isAny = !exact || exact === 'default'
    // With `true`, or with "default" as the exact id, the first plugged device of the kind is
    // taken. With any other exact id only that device will do, even if another of its kind is
    // there.
    const found = devices.plugged.find(device => device.kind === kind && (isAny || device.id === exact))
    if (!found) throw new DOMException('Requested device not found', 'NotFoundError')
    return new Track(kind, found)
  }

  async function getUserMedia({ video, audio }: { video?: Wanted; audio?: Wanted }): Promise<MediaStream> {
    // The plugged devices are looked up after this wait, so one that is pulled out in the meantime
    // isn't found.
    await pause(openingTime)
    const tracks: Track[] = []
    if (audio) tracks.push(open('microphone', audio))
    try {
      if (video) tracks.push(open('camera', video))
    } catch (error) {
      // The microphone is already open when the camera fails. The caller gets no stream through
      // which to stop it, so it's released here before the error goes on.
      for (const track of tracks) track.stop()
      throw error
    }
    return new MediaStream(tracks)
  }

  const mediaDevices = Object.assign(new EventTarget(), {
    getUserMedia,
    // Takes the same way as a camera, with the same wait. With `audio: true` the stream has a
    // sound track and then the screen; without it, the screen alone.
    getDisplayMedia: ({ audio }: { audio?: unknown }) =>
      getUserMedia({ video: { mandatory: {} }, audio: Boolean(audio) && { mandatory: {} } }),
    enumerateDevices: async () =>
      devices.plugged.map(({ id, kind }) => ({ deviceId: id, groupId: id, label: id, kind: kinds[kind] })),
  })
  Object.defineProperty(navigator, 'mediaDevices', { value: mediaDevices, configurable: true })
  const unwatch = devices.watch(() => mediaDevices.dispatchEvent(new Event('devicechange')))

  /** Gives a piece each second, whatever was asked for: its number and time, as a line. The last one is "end". */
  class MediaRecorder extends EventTarget {
    state: 'inactive' | 'recording' | 'paused' = 'inactive'
    ondataavailable?: (event: { data: Blob }) => void
    onstop?: () => void
    onerror?: () => void
    private timer = 0
    private given = 0

    start(): void {
      this.state = 'recording'
      // A pause leaves the timer running and skips its pieces, so the numbers go on without a gap:
      // after piece 4 and a pause comes piece 5.
      this.timer = timers.setInterval(() => this.state === 'recording' && this.give(), 1000)
    }

    pause(): void {
      this.state = 'paused'
    }

    resume(): void {
      this.state = 'recording'
    }

    stop(): void {
      this.state = 'inactive'
      // Cleared before "end" is given, so that no numbered piece follows the last one.
      timers.clear(this.timer)
      timers.setTimeout(() => {
        this.give('end')
        this.onstop?.()
      })
    }

    /**
     * The default is worked out only when no text is passed, so "end" uses up no number. The first
     * piece begins with 0.
     */
    private give(text = `${this.given++} ${window.Date.now()}\n`): void {
      this.ondataavailable?.({ data: new Blob([text]) })
    }
  }

  const silentClass = silent as new () => object
  Object.assign(window, {
    ...{ MediaStream, MediaRecorder, MediaStreamTrack: Track, AudioContext: silentClass },
    ...{ GainNode: silentClass, ConstantSourceNode: silentClass, AnalyserNode: silentClass },
    AudioWorkletNode: silentClass,
  })
  return () => {
    unwatch()
    // Each `stop` takes its track out of the set during the loop, which a Set allows without
    // skipping others.
    for (const track of live) track.stop()
  }
}
