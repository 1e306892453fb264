/** Asks where the face is in a participant's picture. */
export interface FaceRequest {
  uid: string
  name: string
  /** When it was asked; in the answer, when the picture was taken. */
  dt: number
}

/** In fractions of the picture's size. */
export interface FaceBox {
  xCenter: number
  yCenter: number
  width: number
  height: number
}
