/**
 * Whether the version offered is newer than the one that runs. Parts are compared from the left; the first
 * that differs decides, and a part that the running version lacks is not newer.
 */
export function needsUpdate(remote: string, local: string): boolean {
  if (!local || local === '0.0.0') return true
  const mine = local.split('.').map(Number)
  const offered = remote.split('.').map(Number)
  const differs = offered.findIndex((part, index) => part !== mine[index])
  return differs >= 0 && offered[differs]! > mine[differs]!
}
