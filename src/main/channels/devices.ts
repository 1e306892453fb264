import type { Notices } from '@/shared/channels'
import { app, type BrowserWindow } from '@/shell'
import { loadDeviceModule } from '../devices/device-modules'
import { DigitalPenSdk, penEventNames, type NativePenSdk } from '../devices/digital-pen-sdk'
import { findStation, setStationAddress, type ClickerTool } from '../devices/vote-station'
import { answer, listen, notify } from './answer'

/** A class writes thousands of points a second; they travel to the page once a frame. */
const batchTime = 16

export function answerDevices(): void {
  answerDigitalPens()
  answerVoteStation()
}

function answerDigitalPens(): void {
  let loading: ReturnType<typeof loadSdk> | undefined
  let listener: BrowserWindow | undefined
  const batch: Notices['digital-pen-events'] = []

  async function loadSdk() {
    const native = await loadDeviceModule<NativePenSdk>('penSdk')
    const sdk = new DigitalPenSdk(native)
    for (const name of penEventNames) {
      sdk.on(name, report => {
        if (batch.push({ name, report }) > 1) return
        setTimeout(() => notify(listener, 'digital-pen-events', batch.splice(0)), batchTime)
      })
    }
    app.on('will-quit', () => sdk.destroy())
    return { sdk, isInstalled: native !== undefined }
  }

  answer('start-digital-pens', async (_none, sender) => {
    const { sdk, isInstalled } = await (loading ??= loadSdk())
    listener = sender
    // A page that was reloaded has not stopped it, and has to learn of the connected pens again.
    sdk.destroy()
    sdk.init()
    return sdk.ready ? 'started' : isInstalled ? 'no-device' : 'no-sdk'
  })
  listen('stop-digital-pens', async () => (await loading)?.sdk.destroy())
}

function answerVoteStation(): void {
  let loading: Promise<ClickerTool | undefined> | undefined
  /** From the last check that found the station. A page never names the interface to change. */
  let networkName = ''

  const loadTool = () => (loading ??= loadDeviceModule<ClickerTool>('clickerTool'))

  answer(
    'start-rush',
    async (_none, sender) => {
      const tool = await loadTool()
      tool?.startRush?.(schoolNumber => notify(sender, 'rush-pressed', { schoolNumber }))
      return Boolean(tool?.startRush)
    },
    false,
  )
  listen('stop-rush', async () => (await loading)?.stopRush?.())

  answer('check-vote-station', async () => {
    const tool = await loadTool()
    if (!tool) throw new Error('there is no answer-clicker tool')
    const station = findStation(tool)
    if (station) networkName = station.networkName
    return station
  })
  answer('set-vote-station-address', async () => {
    if (!networkName) return false
    try {
      await setStationAddress(networkName)
      return true
    } catch (error) {
      console.error('exec error:', error)
      return false
    }
  })
}
