/** A picture that a question is about. Its size is in pixels. */
export interface AttachedPicture {
  url: string
  width: number
  height: number
}

/** The size as it is sent with the picture. */
export const ratioOf = ({ width, height }: AttachedPicture): string => `|${width}x${height}|`
