/** Nobody sees the sphere turn, which takes long to compute. */
export class RollcallScene3D {
  init3D(): void {}
  toggle(): void {}
  destroy(): void {}
}
