export const encodePicture = async (_picture: unknown, type: string): Promise<Blob> =>
  new Blob(['picture'], { type })
