import { Group, MathUtils, Object3D, PerspectiveCamera } from 'three'
import { TrackballControls } from 'three/addons/controls/TrackballControls.js'
import { CardRenderer, type Card } from './card-renderer'

const radius = 800
const flightMs = 2000
/** Radians per frame at 60 frames a second. */
const turn = { slow: 0.0005, fast: 0.025 }

/** Moves a card towards its place, given the milliseconds since the start. */
type Tween = (elapsed: number) => void

/** Flies the host's children onto a sphere, and keeps it tumbling until `destroy`. */
export class RollcallScene3D {
  private readonly camera = new PerspectiveCamera(50, 1, 1, 10_000)
  private readonly renderer = new CardRenderer(this.camera)
  private readonly group = new Group()
  private readonly resizeObserver = new ResizeObserver(() => this.onWindowResize())
  private controls?: TrackballControls
  private cards: Card[] = []
  private tweens: Tween[] = []
  private isFast = false
  private frame = 0
  private startedAt = 0
  private renderedAt = 0

  constructor(private readonly el: HTMLElement) {}

  init3D(): void {
    this.camera.position.z = 3000
    this.cards = [...this.el.children].map(element => this.initElement(element as HTMLElement))
    this.transform(flightMs)
    this.onWindowResize()
    this.resizeObserver.observe(this.el)
    this.startedAt = this.renderedAt = performance.now()
    this.renderScene()
  }

  /** Spins fast or slowly. */
  toggle(isFast: boolean): void {
    this.isFast = isFast
  }

  destroy(): void {
    cancelAnimationFrame(this.frame)
    this.resizeObserver.disconnect()
    this.controls?.dispose()
  }

  private initElement(element: HTMLElement): Card {
    const object = new Object3D()
    const scattered = () => MathUtils.randFloatSpread(4000)
    object.position.set(scattered(), scattered(), scattered())
    this.group.add(object)
    return { object, element }
  }

  /** Each card takes between one and two times the duration. */
  private transform(duration: number): void {
    this.tweens = this.cards.map(({ object }, index): Tween => {
      const from = object.clone()
      const to = placeOnSphere(index, this.cards.length)
      const moveMs = duration * (1 + Math.random())
      const turnMs = duration * (1 + Math.random())
      return elapsed => {
        object.position.lerpVectors(from.position, to.position, easeInOutExpo(elapsed / moveMs))
        object.quaternion.slerpQuaternions(from.quaternion, to.quaternion, easeInOutExpo(elapsed / turnMs))
      }
    })
  }

  private renderScene(): void {
    const now = performance.now()
    const elapsed = now - this.startedAt
    for (const tween of this.tweens) tween(elapsed)
    if (elapsed > 2 * flightMs) this.tweens = []
    if (elapsed > flightMs) this.controls ??= this.createControls()
    this.controls?.update()

    // By time, so that the speed is the same on a slow computer and on a fast display.
    const frames = Math.min(now - this.renderedAt, 100) * (60 / 1000)
    const angle = frames * (this.isFast ? turn.fast : turn.slow)
    this.group.rotateY(angle).rotateZ(angle)
    this.renderedAt = now
    this.render()
    this.frame = requestAnimationFrame(() => this.renderScene())
  }

  private render(): void {
    this.group.updateMatrixWorld()
    this.renderer.render(this.cards)
  }

  private createControls(): TrackballControls {
    const controls = new TrackballControls(this.camera, this.el)
    controls.minDistance = 500
    controls.maxDistance = 6000
    return controls
  }

  private onWindowResize(): void {
    this.renderer.setHeight(this.el.clientHeight)
    this.controls?.handleResize()
  }
}

/** On a spiral from the bottom pole to the top pole, facing outward. */
function placeOnSphere(index: number, count: number): Object3D {
  const phi = Math.acos((2 * index) / count - 1)
  const place = new Object3D()
  place.position.setFromSphericalCoords(radius, phi, Math.sqrt(count * Math.PI) * phi)
  place.lookAt(place.position.clone().multiplyScalar(2))
  return place
}

function easeInOutExpo(progress: number): number {
  if (progress >= 1) return 1
  return progress < 0.5 ? 2 ** (20 * progress - 11) : 1 - 2 ** (9 - 20 * progress)
}
