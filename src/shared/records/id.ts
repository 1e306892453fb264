/**
 * Ids come as numbers from the service and as text from routes and sockets, also for the same thing:
 * compare them with `sameId`, never with `===`.
 */
export type Id = number | string

export function sameId(one: Id | null | undefined, other: Id | null | undefined): boolean {
  return one != null && other != null && String(one) === String(other)
}
