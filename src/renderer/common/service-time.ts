/** How far the service's clock is ahead of this computer's, which may be hours wrong. */
let ahead = 0

/** Takes the date of a reply. It has whole seconds and was under way for a moment, so small differences mean nothing. */
export function noteServiceTime(date: unknown): void {
  const difference = Date.parse(String(date)) - Date.now()
  if (Math.abs(difference - ahead) > 5000) ahead = difference
}

export const serviceNow = (): number => Date.now() + ahead
