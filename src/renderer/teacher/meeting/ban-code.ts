/** What a speech ban forbids beside speaking, and whom it reaches beside the students. */
export interface BanOptions {
  fsVideo: boolean
  fsCoInstructor: boolean
}

/** The service's `fs_state`. 0 is no ban. */
export function banCode({ fsVideo, fsCoInstructor }: BanOptions): number {
  if (fsCoInstructor) return fsVideo ? 2 : 1
  return fsVideo ? 4 : 3
}

export const banOptions = (code: number): BanOptions => ({
  fsVideo: code === 2 || code === 4,
  fsCoInstructor: code === 1 || code === 2,
})
