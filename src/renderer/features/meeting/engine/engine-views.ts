import type { FillMode, StreamType } from './engine-types'
import { VideoView } from './video-view'

/** A video that the room receives or sends. `hold` keeps it coming until its result is called. */
export interface Feed {
  track: MediaStreamTrack
  hold?: () => () => void
}

interface Entry {
  view: VideoView
  userId: string
  streamType: StreamType
  feed?: Feed
  release?: () => void
}

/** The user id under which the local camera is kept. */
export const localUser = ''

/** Big and small show the same camera. */
const feedKey = (userId: string, streamType: StreamType) => `${streamType === 'sub'} ${userId}`

/** Joins the elements that want a video with the videos that are there, whichever comes first. */
export class EngineViews {
  private readonly entries = new Map<HTMLElement, Entry>()
  private readonly feeds = new Map<string, Feed>()

  start(element: HTMLElement, userId: string, streamType: StreamType): void {
    const present = this.entries.get(element)
    if (present?.userId === userId && present.streamType === streamType) return
    this.removeWhere((_entry, other) => other === element || !other.isConnected)
    const view = new VideoView(element, () => this.removeWhere((_entry, other) => other === element))
    const entry = { view, userId, streamType }
    this.entries.set(element, entry)
    this.refresh(entry)
  }

  stop(userId: string, streamType: StreamType): void {
    this.removeWhere(entry => entry.userId === userId && entry.streamType === streamType)
  }

  setFillMode(userId: string, streamType: StreamType, mode: FillMode): void {
    for (const entry of this.entries.values()) {
      if (entry.userId === userId && entry.streamType === streamType) entry.view.setFillMode(mode)
    }
  }

  setFeed(userId: string, streamType: StreamType, feed?: Feed): void {
    if (feed) this.feeds.set(feedKey(userId, streamType), feed)
    else this.feeds.delete(feedKey(userId, streamType))
    for (const entry of this.entries.values()) this.refresh(entry)
  }

  clear(): void {
    this.feeds.clear()
    this.removeWhere(() => true)
  }

  private refresh(entry: Entry): void {
    const feed = this.feeds.get(feedKey(entry.userId, entry.streamType))
    if (feed === entry.feed) return
    entry.release?.()
    entry.feed = feed
    entry.release = feed?.hold?.()
    entry.view.show(feed?.track)
  }

  private removeWhere(matches: (entry: Entry, element: HTMLElement) => boolean): void {
    for (const [element, entry] of this.entries) {
      if (!matches(entry, element)) continue
      entry.release?.()
      entry.view.remove()
      this.entries.delete(element)
    }
  }
}
