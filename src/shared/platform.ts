export type Platform = 'win32' | 'darwin'

/**
 * Which of the two platforms the client behaves as. Linux behaves as Windows; LUMORA_PLATFORM selects
 * the other one, so that both can be run and tested on one machine. This is for the main process;
 * a page reads `bridge.platform`, which comes from here.
 */
export function platformProfile(): Platform {
  const wanted = process.env['LUMORA_PLATFORM'] ?? process.platform
  return wanted === 'darwin' ? 'darwin' : 'win32'
}

export const isMac = (): boolean => platformProfile() === 'darwin'
