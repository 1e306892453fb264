import type { FaceBox } from '@/shared/records/face'

/** All in screen pixels. */
interface View {
  frameWidth: number
  pictureWidth: number
  /** How far the picture is moved to the right now. */
  shift: number
}

/**
 * The shift that brings the face to the middle of the frame, as far as the picture still covers the frame. Small
 * movements of the face leave the picture where it is.
 */
export function faceShift(face: Pick<FaceBox, 'xCenter' | 'width'> | null, view: View): number {
  if (!face) return 0
  const { frameWidth, pictureWidth, shift } = view
  const x = pictureWidth * face.xCenter
  const faceWidth = pictureWidth * face.width
  const limit = Math.max(0, (pictureWidth - frameWidth) / 2)
  const target = Math.min(Math.max(pictureWidth / 2 - x, -limit), limit)

  const isCut = x - faceWidth / 2 < 0 || x + faceWidth / 2 > pictureWidth
  const isOffCentre = Math.abs(x - (pictureWidth / 2 - shift)) > Math.min(faceWidth, frameWidth) / 4
  return isCut || isOffCentre || Math.abs(target - shift) > faceWidth / 2 ? target : shift
}
