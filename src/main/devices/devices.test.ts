import type { PenReport } from '@/shared/records/pens'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, it, vi } from 'vitest'
import { DigitalPenSdk, penEventNames, type NativePenSdk } from './digital-pen-sdk'
import { elevatedNetsh, findStation } from './vote-station'

function nativeSdk(startResult: number) {
  const callbacks: Partial<Record<'info' | 'action', (report?: PenReport) => void>> = {}
  const native = {
    setPenInfoCB: callback => (callbacks.info = callback),
    setPenActionCB: callback => (callbacks.action = callback),
    // Reports a pen before the start result is returned. The `!` holds only if `init` has
    // registered the callbacks first.
    intDigitalPen: () => (callbacks.info!({ event: 'getPen', penSerial: 'early' }), startResult),
    destoryDigitalPenAP: vi.fn(),
  } satisfies NativePenSdk
  return { native, callbacks }
}

it('delivers the reports of each callback later and in order, also after a listener has thrown', async () => {
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  const { native, callbacks } = nativeSdk(0)
  const sdk = new DigitalPenSdk(native)
  const seen: string[] = []
  for (const name of penEventNames) sdk.on(name, ({ penSerial }) => seen.push(`${name} ${penSerial}`))
  sdk.on('penDown', () => {
    throw new Error('a listener')
  })
  sdk.init()
  // `getPen` belongs to the info callback, so here it is dropped, as is `write` on the info
  // callback below.
  for (const event of ['penDown', 'getPen', 'write'] as const) callbacks.action!({ event, penSerial: 'a' })
  callbacks.info!({ event: 'write', penSerial: 'a' })
  callbacks.action!()
  expect(seen).toEqual([])
  await nextTurn()
  // The recording listener was added before the throwing one, so it still sees `penDown`. `write`
  // has an immediate of its own and is not affected.
  expect(seen).toEqual(['getPen early', 'penDown a', 'penWrite a'])
})

it.for([
  { startResult: 0, stops: 1 },
  { startResult: 3, stops: 0 },
])('stops an SDK that started with $startResult $stops times', ({ startResult, stops }) => {
  const { native } = nativeSdk(startResult)
  const sdk = new DigitalPenSdk(native)
  // Nothing has started yet, so this call must not reach the SDK, nor must the second one after
  // `init`.
  sdk.destroy()
  sdk.init()
  sdk.destroy()
  sdk.destroy()
  expect(native.destoryDigitalPenAP).toHaveBeenCalledTimes(stops)
})

it.for([
  { mac: '00-80-0F-AB-CD-EF', address: '192.168.234.10', found: { networkName: 'USB', authorized: true } },
  { mac: '00:80:0F:AB:CD:EF', address: '192.168.234.11', found: { networkName: 'USB', authorized: false } },
  { mac: '00-80-0F-00-00-01', address: '192.168.234.10', found: null },
  { mac: '', address: '192.168.234.10', found: null },
])('finds the station $mac at $address', ({ mac, address, found }) => {
  const tool = {
    NodeCreateQClickToolObj: vi.fn(),
    NodeGetNetCardMacAdress: () => mac,
    NodeDestroyQClickToolObj: vi.fn(),
  }
  const USB = [
    { mac: '00:80:0f:ab:cd:ef', family: 'IPv4', address },
    { mac: '00:80:0f:ab:cd:ef', family: 'IPv6', address: 'fe80::1' },
  ]
  // WLAN comes first and has the same IPv4 address, so a match by address instead of MAC would
  // return the wrong network.
  expect(findStation(tool, { WLAN: [{ mac: 'aa:aa:aa:aa:aa:aa', family: 'IPv4', address }], USB })).toEqual(
    found,
  )
})

it.for([
  ['以太网 2', `'name="以太网 2"'`],
  [`a'; calc’; $(x)`, `'name="a''; calc’’; $(x)"'`],
  [String.raw`a" b\" c\\`, String.raw`'name="a\" b\\\" c\\\\"'`],
] as const)('keeps the interface name %s in one argument', ([name, argument]) => {
  expect(elevatedNetsh(name)).toContain(`'address',${argument},'source=static'`)
})
