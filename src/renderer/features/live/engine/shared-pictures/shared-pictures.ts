/*
 * Keeps at most one writer for each preview type and announces its id through the engine's events
 * when it opens and closes. Pictures of a type without a writer are dropped.
 */
import type { Emitter } from '@/renderer/common/emitter'
import { PreviewType } from '@/shared/live-engine'
import type { EngineEvents } from '../engine-types'
import { PictureWriter } from './picture-writer'

/**
 * The start of the event names: the camera's picture gives `shmLocalRenderStarted` and
 * `shmLocalRenderStopped`.
 */
const events = {
  [PreviewType.kPreviewTypeCameraOnly]: 'shmLocalRender',
  [PreviewType.kPreviewTypeMixedVideo]: 'shmLocalMixRender',
} as const

/** The camera's and the mixed picture for other windows. The engine's events tell their ids. */
export class SharedPictures {
  private readonly writers = new Map<PreviewType, PictureWriter>()
  private isEnabled = false

  constructor(private readonly engine: Emitter<EngineEvents>) {}

  setEnabled(isEnabled: boolean): void {
    this.isEnabled = isEnabled
    // Enabling opens nothing by itself; the next `offer` of an existing picture does. A map allows
    // entries to be deleted while its keys are being walked.
    if (!isEnabled) for (const type of this.writers.keys()) this.offer(type, false)
  }

  /** A picture gets a new id each time it comes back. */
  offer(type: PreviewType, exists: boolean): void {
    const writer = this.writers.get(type)
    if (writer && !exists) {
      writer.close()
      this.writers.delete(type)
      this.engine.emit(`${events[type]}Stopped`, writer.shmId)
    } else if (!writer && exists && this.isEnabled) {
      const opened = new PictureWriter()
      this.writers.set(type, opened)
      this.engine.emit(`${events[type]}Started`, opened.shmId)
    }
  }

  isRead = (type: PreviewType): boolean => this.writers.get(type)?.isRead ?? false
  write = (type: PreviewType, picture: OffscreenCanvas): void => this.writers.get(type)?.write(picture)
}
