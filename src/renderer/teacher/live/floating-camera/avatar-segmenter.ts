import { loadScript, sleep } from '@/renderer/common/common-utils'
import { eventBus } from '@/renderer/common/event-bus'
import { hasGpu } from '@/renderer/common/has-gpu'
import { libraryUrl } from '@/renderer/common/library-url'
import type { Options, Results, SelfieSegmentation } from '@mediapipe/selfie_segmentation'

const width = 320
const height = 180
const pause = 50

const locateFile = (name: string) => libraryUrl(`@mediapipe/selfie_segmentation/${name}`)

/** The package is a classic script that defines a global; it does not work when bundled. */
async function loadModel(): Promise<SelfieSegmentation> {
  await loadScript(locateFile('selfie_segmentation.js'))
  const library = window as unknown as { SelfieSegmentation: typeof SelfieSegmentation }
  const model = new library.SelfieSegmentation({ locateFile })
  // The package's types leave out the second option.
  model.setOptions({ modelSelection: 1, useCpuInference: !hasGpu() } as Options)
  return model
}

/** Draws the person of the camera's picture, without the background. */
export class AvatarSegmenter {
  private readonly context: CanvasRenderingContext2D
  /** Loaded at the first start: most teachers never choose the cut-out. */
  private model?: Promise<SelfieSegmentation>
  private isStopped = true
  private isLooping = false
  private hasResult = false

  constructor(
    /** The reader's canvas. Each preview has a new one, and there is none between two. */
    private readonly source: () => HTMLCanvasElement | undefined,
    target: HTMLCanvasElement,
  ) {
    this.context = Object.assign(target, { width, height }).getContext('2d')!
  }

  /** The plain picture, as a placeholder until the first result. */
  renderFirstFrame(): void {
    const source = this.source()
    if (source) this.context.drawImage(source, 0, 0, width, height)
    this.hasResult = false
  }

  /** Runs until `stop`. Rejects if the model cannot run, as without WebGL. */
  async renderVideoFrame(): Promise<void> {
    this.hasResult = false
    this.isStopped = false
    if (this.isLooping) return
    this.isLooping = true
    try {
      const model = await (this.model ??= loadModel())
      model.onResults(results => this.draw(results))
      for (;;) {
        await new Promise(requestAnimationFrame)
        if (this.isStopped) return
        const image = this.source()
        if (image) await model.send({ image })
        else this.context.clearRect(0, 0, width, height)
        await sleep(pause)
      }
    } catch (error) {
      this.model = undefined
      throw error
    } finally {
      this.isLooping = false
    }
  }

  stop(): void {
    this.isStopped = true
  }

  private draw({ image, segmentationMask }: Results): void {
    const { context } = this
    context.save()
    context.clearRect(0, 0, width, height)
    context.drawImage(image, 0, 0, width, height)
    context.globalCompositeOperation = 'destination-atop'
    context.drawImage(segmentationMask, 0, 0, width, height)
    context.restore()
    if (!this.hasResult) eventBus.emit('LIVE_SETTING', { command: 'OnFirstFrame' })
    this.hasResult = true
  }
}
