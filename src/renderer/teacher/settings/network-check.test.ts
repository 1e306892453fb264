/*
 * Runs the network check against a fake ping and compares each item, the duration and the overall
 * state.
 */
import { NetCheckState, NetState } from '@/shared/service-constants'
import { expect, it } from 'vitest'
import { runNetworkCheck, untested } from './network-check'

const { NONE, PASS, NO_PASS } = NetState
const hosts = { publicSite: 'public', server: 'server' }

// A host without an entry counts as unreachable. In the last case the server would answer, but it
// is never asked, because the first probe of the public site fails.
it.each([
  ['all is well', { public: '3.1', server: '12.9' }, [PASS, PASS, PASS], 12, NetCheckState.PASS],
  ['no time is known', { public: '3.1', server: 'unknown' }, [PASS, PASS, PASS], 0, NetCheckState.PASS],
  ['the server is silent', { public: '3.1' }, [PASS, PASS, NO_PASS], 0, NetCheckState.NO_PASS],
  ['there is no network', { server: '1' }, [NO_PASS, NONE, NONE], 0, NetCheckState.NO_PASS],
])('%s', async (_name, times: Record<string, string>, items, duration, state) => {
  const check = untested()
  const ping = async ({ host }: { host: string }) => ({ alive: host in times, avg: times[host] ?? 'unknown' })
  await runNetworkCheck(check, ping, hosts)
  expect([check.auth, check.netAvailable, check.serverAvailable]).toEqual(items)
  // 12.9 is truncated to 12, and an average of "unknown" becomes 0.
  expect(check).toMatchObject({ connectDuration: duration, state })
})
