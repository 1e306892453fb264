/** A small picture stays as it is. */
export const encodePicture = async (picture: unknown, type: string): Promise<Blob> =>
  picture instanceof Blob && picture.size < 10_000 ? picture : new Blob(['picture'], { type })
