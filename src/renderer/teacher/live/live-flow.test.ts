// @vitest-environment jsdom
// The dispatcher and the start protocol together, on a fake engine and with fake timers.
import type { BusMessages } from '@/renderer/common/bus-messages'
import { callService } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { varizadaLive } from '@/renderer/features/live/engine/varizada-live'
import { LiveStatus } from '@/shared/constants'
import {
  cameraError,
  screenError,
  screenRefused,
  MediaDeviceState,
  MediaDeviceType,
  PushStreamError,
  PushStreamState,
} from '@/shared/live-engine'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { liveState } from '@/store/modules/live'
import { afterEach, beforeEach, describe, expect, it, vi, type Mock } from 'vitest'
import { createApp, type App } from 'vue'
import { provideOnAir } from '../common/on-air'
import { builtInLayout } from './layouts/default-layouts'
import { liveSettingTable } from './layouts/live-database'
import { varizadaLiveMixin } from './control/varizada-live-mixin'
import { useLiveEditor } from './setting/use-live-editor'
import { useLiveStart } from './start/use-live-start'

/**
 * Mock factories run before the imports, so whatever they use has to be created in a hoisted
 * block. Plain constants further down would not exist yet.
 */
const { confirm, toast, calls, rtc } = vi.hoisted(() => {
  // The engine's mocks by operation name. The proxy looks here on each access, so replacing an
  // entry also changes what code that already holds `rtc` will call.
  const calls: Record<string, Mock> = {}
  // Accepts every operation unless a test says otherwise.
  const rtc = new Proxy({} as Record<string, Mock>, {
    // The first access creates the mock and later ones find the same one, so a test can prepare an
    // operation before the engine uses it. Symbols and names with a leading underscore give
    // undefined, as they would on a plain object that lacks them. The result 0 means accepted; the
    // tests refuse with -1.
    get: (_, name) =>
      typeof name === 'string' && !name.startsWith('_') ? (calls[name] ??= vi.fn(() => 0)) : undefined,
  })
  return { confirm: vi.fn(), toast: vi.fn(), calls, rtc }
})
vi.mock('@/renderer/common/bridge', () => ({
  bridge: { platform: 'win32', send() {}, on: () => () => {}, invoke: async () => null },
}))
vi.mock('@/renderer/common/call-service')
// Every caller gets the same `rtc`, and destroying does nothing to it, so its recorded calls can
// still be read after a live has been torn down.
vi.mock('@/renderer/features/live/engine/engine-factory', () => ({
  engineFactory: { sharedInstance: () => rtc, destroy() {} },
}))
// Translation returns the key itself, so expectations name keys such as `live.ErrorNetwork` and
// don't depend on a language.
vi.mock('@/renderer/ui/i18n', () => {
  const i18n = { t: (key: string) => key }
  return { i18n, useI18n: () => i18n }
})
vi.mock('@/renderer/ui/use-toast', () => ({ useToast: () => toast }))
// Both kinds of dialog share one spy, so "not called" on `confirm` rules out either of them.
vi.mock('@/renderer/ui/use-lumo-confirm', () => ({
  useOwnConfirm: () => confirm,
  useLumoConfirm: () => confirm,
}))
vi.mock('./layouts/live-database')

// The store has to be connected before `useStore` is called on the next line. It lives for the
// whole file, which is why `beforeEach` has to put its contents back.
await connectStore(inMemoryPage(createMasterStore()).bridge)
const { state, dispatch } = useStore()
const service = vi.mocked(callService as (method: string, address: string, body?: object) => Promise<object>)
const lastWord = (address: string) => address.split('/').at(-1)!
/**
 * The bodies sent to one address, oldest first. The method is not looked at, so reading and saving
 * `config` would both count.
 */
const requests = (name: string) =>
  service.mock.calls.filter(([, address]) => lastWord(address) === name).map(([, , body]) => body)
const send = (message: BusMessages['LIVE_SETTING']) => eventBus.emit('LIVE_SETTING', message)
/**
 * Without an argument no time passes, but timers that are due run and pending promises get their
 * turn.
 */
const wait = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds)
/**
 * For operations that take a callback first: it is called at once with these values. A test that
 * needs a delay installs its own implementation and keeps the callback.
 */
const answers = (operation: string, ...values: unknown[]) =>
  rtc[operation]!.mockImplementation((answer: (...values: unknown[]) => void) => answer(...values))
const device = (id: string) => ({ device_id: id, device_name: id, device_state: 1 })
const day = 24 * 3600 * 1000

/**
 * Looked up by the last word of an address when a request arrives, so a test may change an entry
 * or swap the whole object after the dialog has opened.
 */
let replies: Record<string, object>
let apps: App[] = []

/**
 * Runs a composable inside the setup of a real app, so that its watchers and lifecycle hooks work
 * and end with the unmount. Setup runs during `mount`, so the result is there on return.
 */
function mount<Result>(setup: () => Result): Result {
  let result: Result
  const app = createApp({ setup: () => ((result = setup()), () => null) })
  app.mount(document.createElement('div'))
  // Left for `afterEach` to unmount. A test that closes a view itself takes it out with `pop`, so
  // it is not unmounted twice.
  apps.push(app)
  return result!
}

/** What the video dialog is made of. */
function mountDialog() {
  dispatch('live/setEnableLive', true)
  return mount(() => {
    const onAir = provideOnAir({ onLeave() {} })
    onAir.start('live')
    const editor = useLiveEditor({
      isLesson: true,
      // The editor and the start need each other. Reading `start` inside the function is fine
      // because it is only called after the setup has gone on to define it. The written return
      // type keeps the two inferred types from depending on each other.
      onLocalPushStreamSuccess: (): unknown => start.onLocalPushStreamSuccess(),
    })
    function handleClose() {
      dispatch('live/setEnableLive', false)
      editor.destroyVarizadaEngine()
    }
    const start = useLiveStart({ streamType: 'video', saveLiveConfig: editor.saveLiveConfig, handleClose })
    return { ...editor, ...start, handleClose, onAir }
  })
}

async function openDialog() {
  const dialog = mountDialog()
  await dialog.open(30 * day, {})
  return dialog
}

// The order matters: the clock is faked before anything reads it, and old calls are cleared before
// the new defaults are set.
beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Clearing mocks forgets their calls but keeps their implementations, so a refusal or a held
  // callback would reach the next test. New mocks drop both.
  for (const name of Object.keys(calls)) calls[name] = vi.fn(() => 0)
  answers('getScreenDisplaysInfo', true, [{ capture_id: 'screen' }])
  answers('getVideoDevices', [device('camera')])
  answers('getAudioRecordingDevices', [device('microphone')])
  answers('getCurrentVideoDevice', null)
  answers('getCurrentAudioRecordingDevice', device('microphone'))
  replies = {
    config: { ok: true, data: { recordMode: 2 } },
    'push-url': { ok: true, data: { stream: 's', pushUrl: 'rtmp://receiver/s' } },
    'start-live': { ok: true, data: { liveId: 7 } },
  }
  service.mockImplementation(async (_method, address) => replies[lastWord(address)] ?? { ok: true })
  vi.mocked(liveSettingTable.listLiveSettings).mockResolvedValue([])
  vi.mocked(liveSettingTable.getLiveSetting).mockResolvedValue(undefined)
  dispatch('setUser', { id: 1, name: 'teacher' } as never)
  dispatch('setLesson', { lessonId: 5 })
  // Devices and parameters that an earlier test left in the shared store are overwritten with
  // fresh defaults.
  dispatch('live/setVarizadaConfig', liveState().varizadaConfig)
  dispatch('live/setLiveParams', { ...liveState().liveParams, streamType: 'video' })
})
// Real timers come back last, so that whatever the unmounting and the engine's end do with timers
// still happens on the fake clock.
afterEach(() => {
  apps.forEach(app => app.unmount())
  apps = []
  varizadaLive.value?.destroy()
  vi.useRealTimers()
})

describe('opening', () => {
  // The dialog opens with a limit of 30 days. At 29 days the stored `layout1` wins although the
  // service says 2; at 31 the service decides, as a number or as text. A choice of 3 matches no
  // layout, so the stored name is used.
  it.for([
    { name: 'a recent layout of this computer', age: 29, reply: { recordMode: 2 }, expected: 'layout1' },
    {
      name: "the service's choice over an old one",
      age: 31,
      reply: { recordMode: '2' },
      expected: 'layout2',
    },
    { name: 'the last name for an unknown choice', age: 31, reply: { recordMode: 3 }, expected: 'layout1' },
    { name: 'a built-in layout after a refusal', age: 31, reply: undefined, expected: 'layout1' },
  ])('takes $name', async ({ age, reply, expected }) => {
    const { varizadaConfig } = liveState()
    // Both are stored as off, but the expectation differs: the microphone stays off, while the
    // screen is switched on at opening regardless.
    varizadaConfig.screen.enable = varizadaConfig.microphone.enable = false
    const row = { layout: builtInLayout('layout1'), deviceConfig: varizadaConfig }
    vi.mocked(liveSettingTable.getLiveSetting).mockResolvedValue({
      ...row,
      updateTime: Date.now() - age * day,
    } as never)
    replies['config'] = { ok: Boolean(reply), data: reply }
    const { live } = await openDialog()

    expect(live.isReady.value).toBe(true)
    expect(state.live.currSlide?.name).toBe(expected)
    expect(state.live.varizadaConfig).toMatchObject({
      screen: { enable: true },
      microphone: { enable: false },
    })
  })

  it('takes the switches of a layout that is chosen while the devices start', async () => {
    // Keeping the callback instead of answering holds the opening at the microphone list, which
    // leaves time to choose another layout.
    let listMicrophones = (_devices: object[]) => {}
    rtc['getAudioRecordingDevices']!.mockImplementation(answer => (listMicrophones = answer))
    const { open, layouts } = mountDialog()
    const opening = open(30 * day, {})
    await wait()

    const deviceConfig = liveState().varizadaConfig
    deviceConfig.microphone.enable = deviceConfig.camera.enable = false
    vi.mocked(liveSettingTable.getLiveSetting).mockResolvedValue({ deviceConfig } as never)
    const switching = layouts.handleChangeLayout('layout1')
    await wait()
    listMicrophones([device('microphone')])
    await Promise.all([opening, switching])

    const isOff = { enable: false }
    expect(state.live.varizadaConfig).toMatchObject({ microphone: isOff, camera: isOff })
    // The call order is counted across all mocks. The first "disable" must come after the last
    // "enable", or the camera would be running while the store shows it as off.
    const [order] = rtc['disableLocalVideo']!.mock.invocationCallOrder
    expect(order).toBeGreaterThan(rtc['enableLocalVideo']!.mock.invocationCallOrder.at(-1)!)
  })

  it('shows a camera that cannot be opened as off, and tries it again when it is switched on', async () => {
    let listMicrophones = (_devices: object[]) => {}
    rtc['getAudioRecordingDevices']!.mockImplementation(answer => (listMicrophones = answer))
    const opening = mountDialog().open(30 * day, {})
    await wait()
    // The error arrives while the opening still waits for microphones, so finishing the opening
    // must not turn the camera back on in the store.
    send({ command: 'LiveError', val: { errCode: cameraError, errMsg: 'busy' } })
    listMicrophones([device('microphone')])
    await opening
    expect(state.live.varizadaConfig.camera.enable).toBe(false)

    send({ command: 'EnableCamera', val: { enable: true } })
    // One call from the opening and one from this command. A single call would mean that the
    // failed camera was still taken for running.
    expect(rtc['enableLocalVideo']).toHaveBeenCalledTimes(2)
  })

  it('shows a screen that was refused as off, and asks for it again when it is switched on', async () => {
    await openDialog()
    expect(state.live.varizadaConfig.screen.enable).toBe(true)
    send({ command: 'LiveError', val: { errCode: screenRefused, errMsg: 'refused' } })
    expect(state.live.varizadaConfig.screen.enable).toBe(false)

    send({ command: 'EnableScreen', val: { enable: true } })
    await wait()
    expect(rtc['startScreenCaptureByDisplayId']).toHaveBeenCalledTimes(2)
  })

  it('captures the display of the lesson again after it was gone for a moment', async () => {
    answers('getScreenDisplaysInfo', true, [{ capture_id: 'screen', display_id: '1' }])
    dispatch('setMainDisplayId', 1)
    await openDialog()
    send({ command: 'LiveError', val: { errCode: screenError, errMsg: 'ended' } })
    // The error alone is not the end of it: the changed display list is what leads to the second
    // capture. The fake engine still lists the display, so it can be found again.
    dispatch('setDisplays', [])
    await wait()
    expect(state.live.varizadaConfig.screen).toMatchObject({ enable: true, captureId: 'screen' })
    expect(rtc['startScreenCaptureByDisplayId']).toHaveBeenCalledTimes(2)
  })

  it('goes on without a camera, and offers one that comes later switched off', async () => {
    answers('getVideoDevices', [])
    await openDialog()
    expect(state.live.varizadaConfig.camera).toMatchObject({ canEnable: false, enable: false })

    const camera = {
      deviceId: 'usb',
      deviceName: 'USB',
      deviceType: MediaDeviceType.kMediaDeviceTypeVideoCapture,
    }
    // The same camera is plugged in and pulled out; only the state differs. Plugging in fills the
    // empty device id but leaves the switch off, and pulling it out clears both the id and the
    // list.
    const plug = (deviceState: MediaDeviceState) =>
      send({ command: 'VideoDeviceStateChanged', val: { ...camera, deviceState } })
    plug(MediaDeviceState.kMediaDeviceStatePlugged)
    expect(state.live.varizadaConfig.camera).toEqual({ canEnable: true, enable: false, deviceId: 'usb' })
    send({ command: 'EnableCamera', val: { enable: true } })
    plug(MediaDeviceState.kMediaDeviceStateUnplugged)
    expect(state.live.varizadaConfig.camera).toMatchObject({ enable: false, deviceId: null })
    expect(state.live.videoDevices).toEqual([])
  })
})

describe('commands', () => {
  it('run once with two subscribed views, and the older takes over again', async () => {
    await openDialog()
    // A second view subscribes to the same commands. If both acted, the first speaker would be set
    // twice; if the older one didn't take over after the unmount, the second would not be set at
    // all.
    mount(() => varizadaLiveMixin({ isLesson: true })).initEmitterEvents()
    send({ command: 'ChangeSpeaker', val: { deviceId: 'one' } })
    apps.pop()!.unmount()
    send({ command: 'ChangeSpeaker', val: { deviceId: 'two' } })
    expect(rtc['setAudioPlaybackDevice']!.mock.calls).toEqual([['one'], ['two']])
  })

  it('change nothing when the engine refuses, and keep the place of the screen over a repeated "off"', async () => {
    await openDialog()
    rtc['disableLocalVideo']!.mockReturnValueOnce(-1)
    send({ command: 'EnableCamera', val: { enable: false } })
    expect(state.live.varizadaConfig.camera.enable).toBe(true)

    // The refusal above was for one call, so these are accepted. After off, off and on, the screen
    // must be back at a width of 1360; the second "off" must not replace the remembered place.
    for (const enable of [false, false, true]) send({ command: 'EnableCamera', val: { enable } })
    expect(state.live.currSlide?.shapes[0]).toMatchObject({ use: 'screen', width: 1360 })
  })

  const { FAILED, RECOVERING } = PushStreamState
  // Each row holds the error, the state, the expected toast and the commands published in order.
  // While recovering, only the toast appears; a final failure also ends the live.
  it.for([
    ['NET_CONNECT', RECOVERING, 'live.ErrorNetwork', []],
    ['NET_CONNECT', FAILED, 'live.ErrorGeneral', ['EndLive', 'NetErrorConfirm video']],
    ['AUDIO_PUBLICATION', FAILED, 'live.ErrorMicrophoneDevice', ['EndLive', 'PUBLICATIONErrorConfirm video']],
    ['VIDEO_PUBLICATION', RECOVERING, 'live.ErrorVideoDevice', []],
    ['BAD_NAME', FAILED, 'live.ErrorPushUrl', ['EndLive']],
    ['FAILED', FAILED, 'live.ErrorGeneral', ['EndLive']],
  ] as const)('the push error %s in state %i', async ([error, pushState, message, expected]) => {
    await openDialog()
    dispatch('live/setLiveParams', { liveStatus: LiveStatus.LIVING })
    const published: string[] = []
    // Plays the part of the view that closes on `EndLive`, clearing the stream type and
    // unmounting. The later confirmation must still say `video`, so the parameters have to be kept
    // from before the end.
    const stop = eventBus.on('LIVE_SETTING', ({ command, val }) => {
      if (command === 'NetErrorConfirm' || command === 'PUBLICATIONErrorConfirm')
        published.push(`${command} ${val.liveParams.streamType}`)
      if (command !== 'EndLive') return
      published.push(command)
      dispatch('live/setLiveParams', { streamType: '' })
      apps.pop()!.unmount()
    })
    send({ command: 'PushStreamError', val: { errCode: PushStreamError[error], state: pushState } })
    await wait(2000)
    // Unsubscribes before the expectations, so that a failing one leaves no listener behind for
    // the next test.
    stop()

    expect(published).toEqual(expected)
    expect(toast.mock.calls).toMatchObject([[{ message }]])
    expect(confirm).toHaveBeenCalledTimes(error === 'FAILED' ? 1 : 0)
  })
})

describe('starting', () => {
  const pushSucceeds = () =>
    send({
      command: 'PushStreamSuccess',
      val: { errCode: PushStreamError.OK, state: PushStreamState.RUNNING },
    })

  it('ends the attempt after 30 s, so that a late push starts no live', async () => {
    const { handleStartLive, visibleLoading } = await openDialog()
    await handleStartLive()
    // One millisecond short of the limit nothing may be shown; the next step makes it exactly
    // 30,000.
    await wait(29_999)
    expect(confirm).not.toHaveBeenCalled()
    await wait(1)
    expect(confirm.mock.calls).toMatchObject([[{ data: { title: 'live.LiveLaunchFailed' } }]])
    expect(rtc['stopPush']).toHaveBeenCalled()

    pushSucceeds()
    await wait()
    expect(requests('start-live')).toEqual([])
    expect(visibleLoading.value).toBe(false)
  })

  // Two of the steps are service addresses and `startPush` is an engine operation, so the latter
  // is refused through its mock.
  it.for(['push-url', 'startPush', 'start-live'])('can be tried again after %s has failed', async step => {
    const { handleStartLive, visibleLoading } = await openDialog()
    async function attempt() {
      await handleStartLive()
      // The success is reported twice on purpose: one attempt may send only one `start-live`.
      pushSucceeds()
      pushSucceeds()
      await wait()
    }
    const working = replies
    replies = { ...working, [step]: { ok: false } }
    if (step === 'startPush') rtc[step]!.mockReturnValueOnce(-1)
    await attempt()
    expect(toast).toHaveBeenCalledOnce()
    expect([visibleLoading.value, state.live.enableLive]).toEqual([false, true])

    replies = working
    service.mockClear()
    pushSucceeds() // the line is back, but nobody has asked again
    await wait()
    expect(requests('start-live')).toEqual([])
    await attempt()
    // Well past the 30 s limit, so a timer left over from either attempt would have asked for
    // confirmation by now.
    await wait(60_000)
    expect(requests('start-live')).toEqual([
      { liveType: 2, wsPush: true, stream: 's', pushUrl: 'rtmp://receiver/s' },
    ])
    expect(state.live).toMatchObject({ enableLive: false, liveInfo: { liveId: 7 } })
    expect(confirm).not.toHaveBeenCalled()
  })

  it('runs although the first answers to its start were lost', async () => {
    const { handleStartLive } = await openDialog()
    service.mockImplementation(async (_method, address) => {
      // The current request is already recorded when this runs, so requests one to three are lost
      // and the fourth is answered. `isTemporary` marks a failure that is worth repeating.
      const isLost = lastWord(address) === 'start-live' && requests('start-live').length <= 3
      return isLost ? { ok: false, isTemporary: true } : (replies[lastWord(address)] ?? { ok: true })
    })
    await handleStartLive()
    pushSucceeds()
    await wait(5000)
    expect(state.live.liveInfo).toMatchObject({ liveId: 7 })
    expect(toast).not.toHaveBeenCalled()
  })

  it('leaves the next live alone after its answer was lost and its dialog closed', async () => {
    replies['start-live'] = { ok: false, isTemporary: true }
    const { handleStartLive, onAir } = await openDialog()
    await handleStartLive()
    pushSucceeds()
    await wait()
    apps.pop()!.unmount()
    // The next live starts while the old request might still be repeated. Time passes once before
    // and once after it begins, and the count must stay at one.
    onAir.start('live')
    await wait(5000)
    onAir.begin('live')
    await wait(5000)
    expect(requests('start-live')).toHaveLength(1)
  })

  it.for([
    { failures: 1, isTold: false },
    { failures: 2, isTold: true },
  ])('saves the options before the live, or tells: $failures failures', async ({ failures, isTold }) => {
    const { handleStartLive } = await openDialog()
    dispatch('live/setVarizadaConfig', { disablePlayback: true })
    const sent: string[] = []
    service.mockImplementation(async (method, address) => {
      sent.push(`${method} ${lastWord(address)}`)
      // The method is checked because the same address is also read. The counter drops only for a
      // save: with 1, the first is lost and the second succeeds; with 2, both are lost, the
      // teacher is told, and the live starts anyway.
      const isLost = method === 'POST' && lastWord(address) === 'config' && failures-- > 0
      return isLost ? { ok: false } : (replies[lastWord(address)] ?? { ok: true })
    })
    await handleStartLive()
    pushSucceeds()
    await wait()
    expect(sent.filter(call => call !== 'POST push-url')).toEqual([
      'POST config',
      'POST config',
      'POST start-live',
    ])
    expect(confirm.mock.calls.length).toBe(isTold ? 1 : 0)
  })

  it('takes back a live that the service starts after the dialog has gone', async () => {
    // A promise as the reply delays the answer by 1000 ms of fake time. Nothing before the unmount
    // moves the clock, so the answer comes after the dialog has gone.
    replies['start-live'] = new Promise(resolve =>
      setTimeout(resolve, 1000, { ok: true, data: { liveId: 7 } }),
    )
    await (await openDialog()).handleStartLive()
    pushSucceeds()
    await wait()
    apps.pop()!.unmount()
    await wait(1000)
    expect(varizadaLive.value).toBeUndefined()
    // The id is known only from the late answer, so the live can be stopped only once that has
    // arrived.
    expect(requests('stop-live')).toEqual([{ liveId: 7 }])
    expect(state.live.liveParams.liveStatus).not.toBe(LiveStatus.LIVING)
  })
})
