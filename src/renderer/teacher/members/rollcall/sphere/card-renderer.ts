import { MathUtils, Matrix4, Vector3, type Object3D, type PerspectiveCamera } from 'three'

export interface Card {
  object: Object3D
  element: HTMLElement
}

/** The length of the steps along a card's axes from which its transform is derived. */
const step = 100
/** With more cards than this the far side hardly shows through, yet would be most of the work of a frame. */
const maxCardsWithFarSide = 80
/** Nearer than this the camera enters the sphere, and the far side is all that it sees. */
const closeUp = 1200
/** A change of opacity to or from exactly 1 makes the browser rebuild its layers. */
const maxOpacity = 0.999

/**
 * Places page elements, centred in their host, in a perspective scene. Each gets a 2-D transform: a card is too
 * small to show its own perspective, and without a GPU the browser's 3-D sorting leaves only a few frames a second.
 */
export class CardRenderer {
  /** Pixels per scene unit at distance 1. */
  private focalLength = 1
  private readonly toCamera = new Matrix4()
  private readonly centre = new Vector3()
  private readonly right = new Vector3()
  private readonly down = new Vector3()

  constructor(private readonly camera: PerspectiveCamera) {}

  setHeight(height: number): void {
    this.focalLength = height / 2 / Math.tan(MathUtils.degToRad(this.camera.fov / 2))
  }

  /** The objects' world matrices must be up to date. */
  render(cards: Card[]): void {
    this.camera.updateMatrixWorld()
    const hidesFarSide = cards.length > maxCardsWithFarSide && this.camera.position.length() > closeUp
    for (const card of cards) this.place(card, hidesFarSide)
  }

  /** Transform and opacity need no repaint. The stacking order does, so it is constant without a far side. */
  private place({ object, element: { style } }: Card, hidesFarSide: boolean): void {
    this.toCamera.multiplyMatrices(this.camera.matrixWorldInverse, object.matrixWorld)
    const centre = this.project(this.centre.set(0, 0, 0))
    const right = this.project(this.right.set(step, 0, 0))
      .sub(centre)
      .divideScalar(step)
    const down = this.project(this.down.set(0, -step, 0))
      .sub(centre)
      .divideScalar(step)
    // 1 for a card that faces the camera, -1 for one that is seen from behind.
    const facing = (right.x * down.y - right.y * down.x) / (this.focalLength / centre.z) ** 2
    const isBehindCamera = centre.z < 2 * step
    const backOpacity = hidesFarSide ? 0 : 0.25
    const opacity = isBehindCamera ? 0 : MathUtils.clamp(backOpacity + facing * 3, backOpacity, maxOpacity)
    style.opacity = opacity.toFixed(3)
    if (opacity === 0) return
    style.transform = `matrix(${right.x},${right.y},${down.x},${down.y},${centre.x},${centre.y})`
    style.zIndex = hidesFarSide || facing > 0 ? '1' : '0'
  }

  /** From a point of the current card to pixels from the host's centre, with its distance as `z`. */
  private project(point: Vector3): Vector3 {
    const { x, y, z } = point.applyMatrix4(this.toCamera)
    return point.set((x * this.focalLength) / -z, (y * this.focalLength) / z, -z)
  }
}
