/** How far the service's clock is ahead of this computer's, which may be hours wrong. */
let ahead = 0

/**
 * Takes the date of a reply, which has whole seconds and was written after the call was sent. So one that was under way
 * for long says little, and changes nothing.
 */
export function noteServiceTime(date: unknown, sentAt = 0): void {
  const second = Date.parse(String(date))
  if (second) ahead = Math.max(second - Date.now(), Math.min(second + 1000 - sentAt, ahead))
}

export const serviceNow = (): number => Date.now() + ahead
