import type { Id } from '@/shared/records/id'
import mpegts from 'mpegts.js'

const maxReconnections = 10
const reconnectDelay = 3000

const liveOptions: mpegts.Config = {
  enableStashBuffer: false,
  lazyLoad: false,
  autoCleanupSourceBuffer: true,
  // A small lag is made up by playing faster, a long one by a jump.
  liveSync: true,
  liveSyncMaxLatency: 1,
  liveSyncTargetLatency: 0.5,
  liveBufferLatencyChasing: true,
  liveBufferLatencyMaxLatency: 4,
  liveBufferLatencyMinRemain: 1,
}

mpegts.LoggingControl.applyConfig({ enableVerbose: false, enableDebug: false, enableInfo: false })

export const isFlvSupported = (): boolean => mpegts.getFeatureList().mseLivePlayback

interface KernelOptions {
  element: HTMLMediaElement
  url: string
  /** Named in the summary. */
  business: { lessonid?: Id; uid?: Id }
  onReconnect: () => void
  /** Every reconnection has failed. */
  onNetworkError: () => void
}

/** Feeds a live FLV stream to a media element, and reconnects when it breaks off or ends. */
export class FlvKernel {
  private player?: mpegts.Player
  private timer?: number
  /** Since media last arrived. */
  private reconnections = 0

  constructor(private readonly options: KernelOptions) {
    this.connect()
  }

  sendSummary(): void {
    const { element, business } = this.options
    const frames = element instanceof HTMLVideoElement ? element.getVideoPlaybackQuality() : undefined
    const summary = { ...business, frames: frames?.totalVideoFrames, dropped: frames?.droppedVideoFrames }
    console.log('Live playback:', JSON.stringify(summary))
  }

  destroy(): void {
    window.clearTimeout(this.timer)
    this.timer = undefined
    this.player?.destroy()
    this.player = undefined
  }

  private connect(): void {
    this.destroy()
    const player = mpegts.createPlayer({ type: 'flv', isLive: true, url: this.options.url }, liveOptions)
    this.player = player
    player.on(mpegts.Events.MEDIA_INFO, () => (this.reconnections = 0))
    player.on(mpegts.Events.ERROR, () => this.reconnect())
    // A response that ends is no error to the library.
    player.on(mpegts.Events.LOADING_COMPLETE, () => this.reconnect())
    player.attachMediaElement(this.options.element)
    player.load()
  }

  private reconnect(): void {
    if (this.timer !== undefined) return
    if (this.reconnections++ === maxReconnections) return this.options.onNetworkError()
    this.timer = window.setTimeout(() => {
      this.connect()
      this.options.onReconnect()
    }, reconnectDelay)
  }
}
