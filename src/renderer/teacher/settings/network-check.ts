/*
 * Probes hosts one after another and writes each result into the caller's object as it comes in,
 * so progress can be followed while the check runs. The ping is passed in, which lets a test
 * replace it.
 */
import type { Calls } from '@/shared/channels'
import { NetCheckState, NetState } from '@/shared/service-constants'

export interface NetworkCheck {
  state: NetCheckState
  auth: NetState
  netAvailable: NetState
  serverAvailable: NetState
  /** Average round trip to the server in milliseconds; 0 while it is not known. */
  connectDuration: number
}

/**
 * A function, so that each check gets an object of its own.
 */
export const untested = (): NetworkCheck => ({
  state: NetCheckState.NONE,
  auth: NetState.NONE,
  netAvailable: NetState.NONE,
  serverAvailable: NetState.NONE,
  connectDuration: 0,
})

type Ping = (...probe: Parameters<Calls['ping-host']>) => Promise<ReturnType<Calls['ping-host']>>

/** Checks the local connection, the internet and the server, and stops at the first failure. */
export async function runNetworkCheck(
  check: NetworkCheck,
  ping: Ping,
  { publicSite, server }: { publicSite: string; server: string },
): Promise<void> {
  // Resets in place, so a repeated run shows nothing of the one before and the caller's reference
  // stays valid.
  Object.assign(check, untested(), { state: NetCheckState.CHECKING })
  const steps = [
    { item: 'auth', host: publicSite, count: 1 },
    { item: 'netAvailable', host: publicSite, count: 5 },
    { item: 'serverAvailable', host: server, count: 5 },
  ] as const
  for (const { item, host, count } of steps) {
    check[item] = NetState.CHECKING
    const { alive, avg } = await ping({ host, count, timeout: 10 })
    check[item] = alive ? NetState.PASS : NetState.NO_PASS
    // The items after a failure stay at `NONE`, which tells them apart from failed ones.
    if (!alive) {
      check.state = NetCheckState.NO_PASS
      return
    }
    // An average that is not a number becomes `NaN` and then 0.
    if (item === 'serverAvailable') check.connectDuration = Math.trunc(Number(avg)) || 0
  }
  check.state = NetCheckState.PASS
}
