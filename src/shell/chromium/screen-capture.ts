/** The part of the screen that a source shows, in pixels. */
export interface CaptureArea {
  x: number
  y: number
  width: number
  height: number
  screen: { width: number; height: number }
}

/** What the session's display media handler answers: a source id, or the name of the error. */
export type ChosenSource = { id: string; withAudio: boolean } | { error: string }

type Track = { stop(): void }
interface Stream {
  getVideoTracks(): Track[]
  getAudioTracks(): Track[]
}
interface Frame {
  displayWidth: number
  displayHeight: number
  timestamp: number
  close(): void
}
interface Part {
  mandatory?: {
    chromeMediaSource?: string
    chromeMediaSourceId?: string
    maxFrameRate?: number
    minWidth?: number
    maxWidth?: number
    minHeight?: number
    maxHeight?: number
  }
  displaySurface?: 'monitor'
  frameRate?: { max?: number }
  width?: { max: number }
  height?: { max: number }
}
type GetMedia = (constraints: { audio?: Part; video?: Part }) => Promise<Stream>
declare const navigator: { mediaDevices?: { getUserMedia: GetMedia; getDisplayMedia: GetMedia } }
declare const AudioContext: new () => {
  createConstantSource(): { offset: { value: number }; connect<T>(to: T): T; start(): void }
  createMediaStreamDestination(): { stream: Stream }
  close(): Promise<void>
}
declare const DOMException: new (message: string, name: string) => Error
declare const MediaStream: new (tracks: Track[]) => Stream
declare const MediaStreamTrackProcessor: new (source: { track: Track }) => { readable: ReadableStream<Frame> }
declare const MediaStreamTrackGenerator: new (kind: { kind: 'video' }) => Track & {
  writable: WritableStream<Frame>
}
declare const setTimeout: (action: (value: unknown) => void, delay: number) => void
declare const VideoFrame: new (frame: Frame | OffscreenCanvas, options: object) => Frame
declare const OffscreenCanvas: new (width: number, height: number) => OffscreenCanvas
interface OffscreenCanvas {
  getContext(kind: '2d'): {
    clearRect(...area: number[]): void
    drawImage(frame: Frame, ...area: number[]): void
  }
}
interface ReadableStream<T> {
  pipeThrough(through: object): ReadableStream<T>
  pipeTo(to: WritableStream<T>): Promise<void>
}
type WritableStream<T> = { frames: T }
declare const TransformStream: new (transformer: {
  transform(frame: Frame, next: { enqueue(frame: Frame): void }): void
}) => object

/**
 * Runs in pages of ours. Electron captures a screen or a window by its source id; Chromium captures the whole
 * screen, and the part that was asked for is cut out here.
 */
export function captureSources(
  ask: (source: string) => Promise<CaptureArea>,
  chooseSource: (withAudio: boolean) => Promise<ChosenSource>,
): void {
  const devices = navigator.mediaDevices
  if (!devices) return
  const usual = devices.getUserMedia.bind(devices)
  const captureScreen = devices.getDisplayMedia.bind(devices)
  const isDesktop = (part?: Part) => part?.mandatory?.chromeMediaSource === 'desktop'

  devices.getUserMedia = async constraints => {
    const { audio, video } = constraints
    if (!isDesktop(audio) && !isDesktop(video)) return usual(constraints)
    const tracks: Track[] = []
    if (isDesktop(video)) tracks.push(await capture(video?.mandatory ?? {}))
    // Chromium can't capture desktop audio on Linux; the recorder gets silence in its place.
    if (isDesktop(audio)) tracks.push(silence())
    return new MediaStream(tracks)
  }

  devices.getDisplayMedia = async constraints => {
    const source = await chooseSource(Boolean(constraints?.audio))
    if ('error' in source) throw new DOMException('No source to capture', source.error)
    const desktop = { mandatory: { chromeMediaSource: 'desktop', chromeMediaSourceId: source.id } }
    return devices.getUserMedia({ video: desktop, audio: source.withAudio ? desktop : undefined })
  }

  function silence(): Track {
    const context = new AudioContext()
    const nothing = context.createConstantSource()
    nothing.offset.value = 0
    const { stream } = nothing.connect(context.createMediaStreamDestination())
    nothing.start()
    const track = stream.getAudioTracks()[0]!
    const stop = track.stop.bind(track)
    track.stop = () => {
      stop()
      // It would run for as long as the page lives.
      void context.close()
    }
    return track
  }

  /** As Chromium's own capture does if the limits leave only one size: fits every picture into it. */
  function fitter({ minWidth, maxWidth, minHeight, maxHeight }: NonNullable<Part['mandatory']>) {
    if (!minWidth || minWidth !== maxWidth || !minHeight || minHeight !== maxHeight)
      return (frame: Frame) => frame
    const [width, height] = [minWidth - (minWidth % 2), minHeight - (minHeight % 2)]
    const canvas = new OffscreenCanvas(width, height)
    const context = canvas.getContext('2d')
    return (frame: Frame) => {
      const { displayWidth, displayHeight, timestamp } = frame
      if (displayWidth === width && displayHeight === height) return frame
      const scale = Math.min(width / displayWidth, height / displayHeight)
      const [shownWidth, shownHeight] = [displayWidth * scale, displayHeight * scale]
      context.clearRect(0, 0, width, height)
      context.drawImage(frame, (width - shownWidth) / 2, (height - shownHeight) / 2, shownWidth, shownHeight)
      frame.close()
      return new VideoFrame(canvas, { timestamp, alpha: 'discard' })
    }
  }

  async function capture(wanted: NonNullable<Part['mandatory']>): Promise<Track> {
    const source = wanted.chromeMediaSourceId ?? ''
    let area = await ask(source)
    const whole = await captureScreen({
      video: {
        displaySurface: 'monitor',
        frameRate: { max: wanted.maxFrameRate },
        // Where the screen's pixels are no whole number of the page's, Chromium would shrink the picture a little.
        width: { max: area.screen.width },
        height: { max: area.screen.height },
      },
    })
    const track = whole.getVideoTracks()[0]!
    // Asking hides the browser's notices for a while. On a busy machine the time of the first request may be over.
    area = await ask(source).catch(() => area)
    await new Promise(done => setTimeout(done, 400)) // until the browser's own prompt has gone
    const { x, y, width, height, screen } = area
    if (x === 0 && y === 0 && width === screen.width && height === screen.height) return track

    const cut = new MediaStreamTrackGenerator({ kind: 'video' })
    const fit = fitter(wanted)
    let asked = 0
    const crop = new TransformStream({
      transform(frame, next) {
        // Windows move. Colours come for two pixels at a time, so the edges must be even.
        if (source.startsWith('window:') && frame.timestamp - asked > 500_000) {
          asked = frame.timestamp
          void ask(source).then(now => (area = now))
        }
        const scale = frame.displayWidth / area.screen.width
        const even = (pixels: number) => Math.max(Math.floor((pixels * scale) / 2) * 2, 0)
        const left = even(Math.min(area.x, area.screen.width - 2))
        const top = even(Math.min(area.y, area.screen.height - 2))
        const visibleRect = {
          x: left,
          y: top,
          width: Math.max(even(Math.min(area.x + area.width, area.screen.width)) - left, 2),
          height: Math.max(even(Math.min(area.y + area.height, area.screen.height)) - top, 2),
        }
        const { width: displayWidth, height: displayHeight } = visibleRect
        next.enqueue(fit(new VideoFrame(frame, { visibleRect, displayWidth, displayHeight })))
        frame.close()
      },
    })
    const piped = new MediaStreamTrackProcessor({ track }).readable.pipeThrough(crop).pipeTo(cut.writable)
    const end = () => track.stop()
    piped.then(end, end)
    return cut
  }
}
