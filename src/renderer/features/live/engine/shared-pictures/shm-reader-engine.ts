/*
 * Connects picture readers, one for each preview type, with the views bound in this window. A
 * reader asks for frames only while its type is watched, and what it paints is drawn into the
 * previews of that type. The window shares one instance, which `destroy` takes apart so that the
 * next call creates a new one.
 */
import type { MirrorMode, PreviewType, RenderMode } from '@/shared/live-engine'
import type { LogConfig, PreviewOperations } from '../engine-types'
import { Previews } from '../video/previews'
import { PictureReader } from './picture-reader'

/** Shows the pictures of an engine that runs in another window. */
export class ShmReaderEngine implements PreviewOperations {
  private static instance?: ShmReaderEngine

  static sharedInstance(_logConfig: LogConfig): ShmReaderEngine {
    return (ShmReaderEngine.instance ??= new ShmReaderEngine())
  }

  static destroy(): void {
    const { instance } = ShmReaderEngine
    for (const { reader } of instance?.pictures.values() ?? []) reader.close()
    instance?.previews.clear()
    ShmReaderEngine.instance = undefined
  }

  private readonly previews = new Previews()
  private readonly pictures = new Map<PreviewType, { shmId: string; reader: PictureReader }>()
  private readonly settings = { maxFps: 30, useGpu: true }

  setShmId(type: PreviewType, shmId: string): void {
    // The former reader would otherwise keep its channel and its heartbeat running.
    this.pictures.get(type)?.reader.close()
    const reader = new PictureReader(shmId, {
      ...this.settings,
      isWanted: () => this.previews.isWatched(type),
      onPicture: picture => this.previews.draw(type, picture),
    })
    this.pictures.set(type, { shmId, reader })
  }

  setFps = (maxFps: number) => this.configure({ ...this.settings, maxFps })
  /** Whether the GPU may decode the pictures. */
  setUseWebGl = (useGpu: boolean) => this.configure({ ...this.settings, useGpu })

  bindLocalVideoView = (view: HTMLElement) => this.previews.bind(view)
  unBindLocalVideoView = (rendererId: number) => this.previews.unbind(rendererId)
  stopPreview = (rendererId: number) => this.previews.stop(rendererId)
  setLocalRenderMode = (rendererId: number, mode: RenderMode, mirror: MirrorMode) =>
    this.previews.setMode(rendererId, mode, mirror)

  startPreview(rendererId: number, type: PreviewType): number {
    const result = this.previews.start(rendererId, type)
    // Asks at once, so that the view need not wait up to a second for the next heartbeat.
    this.pictures.get(type)?.reader.ask()
    return result
  }

  private configure(settings: typeof this.settings): void {
    // Readers hold a copy of the settings, so a change means replacing them, and each new one must
    // wait for a key frame. Equal settings are therefore ignored.
    if (settings.maxFps === this.settings.maxFps && settings.useGpu === this.settings.useGpu) return
    Object.assign(this.settings, settings)
    // Setting a key that the map already has adds no entry, so this loop ends.
    for (const [type, { shmId }] of this.pictures) this.setShmId(type, shmId)
  }
}
