/** At its address are blue, green, red and nothing for each pixel. `version` tells it from the others. */
export interface SourcePicture {
  address: string
  width: number
  height: number
  version: number
}

/** What the main process does for the captures of a page. */
export interface CaptureHelp {
  /** Whether Chromium captures a source, and then whether the desktop asks the user for it, as on Wayland. */
  prepare(source: string, isStill: boolean): Promise<'pictures' | 'capture' | 'capture-asking'>
  /** Undefined if there is none but the `known` version. Rejects when a window has been closed. */
  picture(source: string, isStill: boolean, known: number): Promise<SourcePicture | undefined>
  /** Another window has come before the desktop's question, unless there is a picture by now. */
  covered(): Promise<void>
  /** The user has answered, or can't any more. */
  answered(): Promise<void>
  /** On Wayland: what brings the pictures of the capture that has begun last. */
  stream(): Promise<number>
  endStream(stream: number): Promise<void>
  choose(withAudio: boolean): Promise<ChosenSource>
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
type Wanted = NonNullable<Part['mandatory']>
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
  applyConstraints(): Promise<void>
}
declare const setTimeout: (action: (value: unknown) => void, delay: number) => void
declare const performance: { now(): number }
declare const VideoFrame: new (frame: Frame | OffscreenCanvas | ArrayBuffer, options: object) => Frame
declare const OffscreenCanvas: new (width: number, height: number) => OffscreenCanvas
interface OffscreenCanvas {
  getContext(kind: '2d'): {
    clearRect(...area: number[]): void
    drawImage(frame: Frame, ...area: number[]): void
  }
}
interface ReadableStream<T> {
  getReader(): { read(): Promise<{ value?: T }> }
}
interface WritableStream<T> {
  getWriter(): { write(frame: T): Promise<void>; close(): Promise<void> }
}

/**
 * Runs in pages of ours. Electron captures a display or a window by its source id. Chromium captures only the whole
 * screen without asking; the pictures of everything else come from the main process.
 */
export function captureSources(main: CaptureHelp): void {
  const devices = navigator.mediaDevices
  if (!devices) return
  const usual = devices.getUserMedia.bind(devices)
  const captureScreen = devices.getDisplayMedia.bind(devices)
  const isDesktop = (part?: Part) => part?.mandatory?.chromeMediaSource === 'desktop'

  devices.getUserMedia = async constraints => {
    const { audio, video } = constraints
    if (!isDesktop(audio) && !isDesktop(video)) return usual(constraints)
    // Chromium can't capture desktop audio on Linux, so there is silence in its place. The picture that Electron
    // gives only together with it is left out: nobody uses it, and on Wayland the user would be asked for it.
    return new MediaStream([isDesktop(audio) ? silence() : await capture(video?.mandatory ?? {})])
  }

  devices.getDisplayMedia = async constraints => {
    const source = await main.choose(Boolean(constraints?.audio))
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
  function fitter({ minWidth, maxWidth, minHeight, maxHeight }: Wanted) {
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

  /** Repeats the last picture until `next` has a new one. Ends when `next` fails or the track is stopped. */
  async function play(
    next: () => Promise<Frame | undefined>,
    frameRate = 15,
    onEnd = () => {},
  ): Promise<Track> {
    const track = new MediaStreamTrackGenerator({ kind: 'video' })
    // Chromium refuses them for such a track, or takes a frame rate and then lets hardly any picture through.
    track.applyConstraints = () => Promise.resolve()
    const writer = track.writable.getWriter()
    let shown: Frame | undefined
    async function showNext(): Promise<void> {
      const frame = await next()
      if (frame) shown?.close()
      shown = frame ?? shown
      if (shown) await writer.write(new VideoFrame(shown, { timestamp: performance.now() * 1000 }))
    }
    async function showAll(): Promise<void> {
      for (;;) {
        const pause = new Promise(done => setTimeout(done, 1000 / frameRate))
        await showNext()
        await pause
      }
    }
    await showNext()
    const end = () => {
      shown?.close()
      onEnd()
      return writer.close()
    }
    showAll()
      .catch(end)
      .catch(() => {})
    return track
  }

  /** Pictures that the main process reads: nothing that lies in front of a window gets into them. */
  function showPictures(source: string, isStill: boolean, wanted: Wanted): Promise<Track> {
    const fit = fitter(wanted)
    let version = 0
    return play(async () => {
      const picture = await main.picture(source, isStill, version)
      // A window that is minimised from the beginning is black until it comes back.
      const black = { format: 'BGRX', codedWidth: 2, codedHeight: 2, timestamp: 0 }
      if (!picture) return version ? undefined : fit(new VideoFrame(new ArrayBuffer(16), black))
      const { address, width: codedWidth, height: codedHeight } = picture
      version = picture.version
      const data = await (await fetch(address)).arrayBuffer()
      const pixels = new Uint32Array(data)
      // X leaves the fourth byte empty, and a canvas takes it for the alpha all the same.
      for (let index = 0; index < pixels.length; index++) pixels[index]! |= 0xff000000
      return fit(new VideoFrame(data, { format: 'BGRX', codedWidth, codedHeight, timestamp: 0 }))
    }, wanted.maxFrameRate)
  }

  async function capture(wanted: Wanted): Promise<Track> {
    const source = wanted.chromeMediaSourceId ?? ''
    // Only a screenshot wants one size and no frame rate.
    const isStill = wanted.minWidth !== undefined && wanted.maxFrameRate === undefined
    const way = await main.prepare(source, isStill)
    if (way === 'pictures') return showPictures(source, isStill, wanted)
    try {
      const whole = await captureScreen({
        video: {
          displaySurface: 'monitor',
          frameRate: { max: wanted.maxFrameRate },
          // Where the screen's pixels are no whole number of the page's, Chromium would shrink the picture a little.
          width: { max: 16_384 },
          height: { max: 16_384 },
        },
      })
      const track = whole.getVideoTracks()[0]!
      if (way === 'capture-asking') return (await relay(track)) ?? (await capture(wanted))
      // It hides the browser's notices for a while. On a busy machine the time of the first request may be over.
      await main.prepare(source, isStill)
      await new Promise(done => setTimeout(done, 400)) // until the browser's own prompt has gone
      return track
    } finally {
      if (way === 'capture-asking') await main.answered()
    }
  }

  /**
   * Chromium's track is there before the user has chosen a screen, and ends if that is refused. For a change of its
   * constraints the user would be asked again, so the page gets a track of our own. There is none if the user no
   * longer sees the question, which closes with Chromium's track and has to be asked again.
   */
  async function relay(track: Track): Promise<Track | undefined> {
    const reader = new MediaStreamTrackProcessor({ track }).readable.getReader()
    const first = reader.read()
    const answer = await Promise.race([first, main.covered()])
    if (!answer) return void track.stop()
    let { value: latest } = answer
    if (!latest) throw new DOMException('Permission denied', 'NotAllowedError')
    const stream = await main.stream()
    let hasEnded = false
    void (async () => {
      for (;;) {
        const { value } = await reader.read()
        if (!value) break
        latest?.close()
        latest = value
      }
      latest?.close()
      hasEnded = true
    })()
    const next = async () => {
      if (hasEnded) throw new Error('The capture has ended')
      const frame = latest
      latest = undefined
      return frame
    }
    return play(next, 15, () => void main.endStream(stream).then(() => track.stop()))
  }
}
