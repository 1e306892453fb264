// @vitest-environment jsdom
import { callService, CallFailure } from '@/renderer/common/call-service'
import { rtcEngine } from '@/renderer/features/live/engine/varizada-live'
import { CanvasLimit } from '@/shared/constants'
import type { LiveResource } from '@/shared/records/live'
import { connectStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { liveState } from '@/store/modules/live'
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { liveSettingTable } from './live-database'
import { liveLayoutMixin } from './live-layout-mixin'
import { registerLocalPicture } from './local-pictures'
import { storedLayoutName } from './stored-layouts'
import { useLivePictures } from './use-live-pictures'

// Every bridge query gets this one source id. The tests expect its middle number, 77, in the list
// of windows kept out of the capture.
vi.mock('@/renderer/common/bridge', () => ({
  bridge: { send: vi.fn(), invoke: () => Promise.resolve('window:77:0') },
}))
// Only callService is replaced. CallFailure stays the real class, because the tests build refused
// replies with it.
vi.mock('@/renderer/common/call-service', async original => ({ ...(await original()), callService: vi.fn() }))
// Both exports are the same object, so an engine assigned to rtcEngine.value is seen through
// varizadaLive as well.
vi.mock('@/renderer/features/live/engine/varizada-live', () => {
  const engine = { value: undefined }
  return { rtcEngine: engine, varizadaLive: engine }
})
// The database holds nothing: there is no stored picture and no stored layout, so pictures come
// from fetch and layouts from the template or the built-in ones.
vi.mock('./live-database', () => {
  const rows = { first: () => Promise.resolve(), delete: () => Promise.resolve() }
  return {
    liveDB: { watermark: { where: () => ({ equals: () => rows }), add: () => Promise.resolve() } },
    liveSettingTable: { getLiveSetting: vi.fn(), saveLiveSetting: vi.fn(), listLiveSettings: async () => [] },
    logDatabaseError() {},
  }
})

/** A picture's bytes are its address, so that the engine can tell what it shows. */
function fakeEngine() {
  // Holds the address and scale by id, for example "crest x0.5". Ids start at 1 for each engine,
  // so two engines in a row give out equal ids.
  const watermarks = new Map<number, string>()
  let lastId = 0
  return {
    // Sorted, because pictures may finish loading in any order.
    shown: () => [...watermarks.values()].sort(),
    addWatermark(bytes: Uint8Array, _x: number, _y: number, scale: number) {
      watermarks.set(++lastId, `${new TextDecoder().decode(bytes)} x${scale}`)
      return lastId
    },
    removeWatermark: (id: number) => watermarks.delete(id),
    setFixResouceLevel: vi.fn<(levels: LiveResource[]) => void>(),
    setScreenCaptureExcludingWindowsById: vi.fn(),
    disableLocalVideo: vi.fn(),
    setPushImageConfig: vi.fn(),
    startPushImage: vi.fn(),
    stopPushImage: vi.fn(),
  }
}

/**
 * One store serves the whole file, so state passes from test to test except for what beforeEach
 * sets again.
 */
const { state, dispatch } = await connectStore(inMemoryPage(createMasterStore()).bridge)
/**
 * The scope gives the watchers and timers of both composables an owner, as no component is mounted
 * here.
 */
const [layouts, pictures] = effectScope().run(
  () => [liveLayoutMixin({ isLesson: true, changePreview() {} }), useLivePictures()] as const,
)!
let engine: ReturnType<typeof fakeEngine>

/**
 * Swapping the engine makes output-layers drop its resource list at its next call, since that list
 * describes the old engine.
 */
const newEngine = () => Object.assign(rtcEngine, { value: (engine = fakeEngine()) })
/**
 * Outlasts a slow download (1000 ms) plus the layer delay after it (300 ms), and the 1000 ms timer
 * of a layout switch.
 */
const settle = () => vi.advanceTimersByTimeAsync(2000)
/**
 * The levels in the last order sent, or undefined if none was sent.
 */
const levels = () => engine.setFixResouceLevel.mock.lastCall?.[0].map(({ level }) => level).sort()
const sources = () => state.live.currSlide?.shapes.flatMap(shape => shape.src ?? [])
const choose = (name: string) =>
  registerLocalPicture({ name, arrayBuffer: async () => Buffer.from(name) } as never)

// The console spies are set after the reset, which would drop their implementations.
beforeEach(async () => {
  vi.useFakeTimers()
  vi.resetAllMocks()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.stubGlobal('createImageBitmap', async () => ({ width: 1920, height: 540, close() {} }))
  vi.stubGlobal(
    'fetch',
    vi.fn(async (url: string) => {
      // The address picks the behaviour: a "slow" prefix takes a second, "missing" answers 404,
      // and the body is the address itself.
      if (url.startsWith('slow')) await new Promise(resolve => setTimeout(resolve, 1000))
      return { status: url === 'missing' ? 404 : 200, arrayBuffer: async () => Buffer.from(url) }
    }),
  )
  localStorage.clear()
  newEngine()
  dispatch('live/setVarizadaConfig', liveState().varizadaConfig)
  // With no template and no stored rows this yields the built-in layouts. The second of them,
  // layout2, then becomes the current one.
  await layouts.initAllLayout()
  dispatch('live/setCurrSlide', state.live.slides[1])
  return () => vi.useRealTimers()
})

/**
 * The logo has to be in the live parameters first, because setInnerWatermark takes no argument.
 */
async function addLogo() {
  const imageWatermark = { url: 'logo', width: 1920, height: 540, offset_x: 0, offset_y: 40 }
  dispatch('live/setLiveParams', { watermark: { imageWatermark } })
  await pictures.setInnerWatermark()
}

it('keeps pictures with their layout, takes the logo along, and follows the quality', async () => {
  await pictures.addImage('crest')
  await pictures.changeBackground({ type: 'image', image: 'hills' })
  await addLogo()
  await settle()
  // Background 1, screen 2, camera 3, and 5 twice, for the crest and the logo.
  expect(levels()).toEqual([1, 2, 3, 5, 5])

  await layouts.handleChangeLayout('layout1')
  await settle()
  // Only the logo came along. Level 3 is absent because in layout1 the camera is part of the
  // captured desktop while the screen is on.
  expect([engine.shown(), levels()]).toEqual([['logo x0.5'], [2, 5]])
  expect(state.live.shapeLimit).toBe(CanvasLimit.NOTOPERATE)
  expect(engine.setScreenCaptureExcludingWindowsById).toHaveBeenLastCalledWith([])

  // Switches faster than pictures load lay nothing twice.
  for (const name of ['layout2', 'layout1', 'layout2']) void layouts.handleChangeLayout(name)
  await settle()
  expect(engine.shown()).toEqual(['crest x0.5', 'hills x0.5', 'logo x0.5'])
  expect(engine.setScreenCaptureExcludingWindowsById).toHaveBeenLastCalledWith([77])

  dispatch('live/setVarizadaConfig', { videoEncoder: 'UltraHD' })
  await settle()
  expect(engine.shown()).toEqual(['crest x1', 'hills x1', 'logo x1'])
  // One download each for crest, hills and logo: neither the switches nor the new quality fetched
  // a picture again.
  expect(fetch).toHaveBeenCalledTimes(3)

  // The next engine gives out the same ids again.
  newEngine()
  // Lays the pictures among the shapes only. The background goes through setLiveBackground, so
  // hills is not expected.
  await pictures.initVideoWatermark(state.live.currSlide!, true)
  expect(engine.shown()).toEqual(['crest x1', 'logo x1'])
})

it('lets a later choice win over a slow download, and changes nothing when one fails', async () => {
  void pictures.changeBackground({ type: 'image', image: 'slow hills' })
  await pictures.changeBackground({ type: 'color', color: '#092C72' })
  void pictures.pushImage('slow placeholder')
  // Raises the request number, so the pending pushImage finds itself outdated after its download
  // and returns before it starts anything.
  pictures.stopPushImage()
  await settle()
  // The hex pairs 09, 2C and 72 are 9, 44 and 114.
  expect(state.live.currSlide?.background).toEqual({ type: 'color', rgb: [9, 44, 114] })
  expect(engine.shown()).toEqual([])
  expect(engine.startPushImage).not.toHaveBeenCalled()

  await pictures.changeBackground({ type: 'image', image: 'hills' })
  await pictures.changeBackground({ type: 'image', image: 'missing' })
  await pictures.addImage('missing')
  expect([engine.shown(), sources()]).toEqual([['hills x0.5'], []])
})

it('reads only files that the user chose, and saves a picture only once it is uploaded', async () => {
  // The address counts as local but was never registered, so there is no file to read, and it must
  // not fall through to fetch either.
  await pictures.addImage('file:///etc/passwd')
  expect(fetch).not.toHaveBeenCalled()

  const [first, second] = [choose('first'), choose('second')]
  await pictures.addImage(first)
  await pictures.addImage(second)
  await addLogo()
  await pictures.changeBackground({ type: 'image', image: 'hills' })
  // Only the first picture gets a service address. The second keeps its local key and so must be
  // absent from the saved layout.
  pictures.updateImageUrl(first, 'uploaded first')
  expect(sources()).toEqual(['uploaded first', second, 'logo'])

  vi.mocked(callService).mockResolvedValue(new CallFailure('refused'))
  // A refused save returns before the layout's name is stored.
  expect([(await layouts.saveLiveConfig()).ok, storedLayoutName()]).toEqual([false, undefined])
  vi.mocked(callService).mockResolvedValue({ ok: true, data: undefined })
  expect([(await layouts.saveLiveConfig()).ok, storedLayoutName()]).toEqual([true, 'layout2'])
  // toMatchObject also compares the length of arrays, so this proves that the logo and the second
  // picture were left out.
  const shapes = [{ use: 'screen' }, { use: 'video' }, { src: 'uploaded first', watermarkId: 0 }]
  expect(vi.mocked(callService).mock.lastCall?.[2]).toMatchObject({
    recordMode: 2,
    layout: { 2: { shapes, background: { image: 'hills', watermarkId: 0 } } },
  })

  // An upload may end after the teacher has left the picture's layout.
  await layouts.handleChangeLayout('layout1')
  // The picture is no longer in the current layout, so its new address has to reach the stored row
  // of layout2.
  pictures.updateImageUrl(second, 'uploaded second')
  expect(vi.mocked(liveSettingTable.saveLiveSetting).mock.lastCall?.[0]).toMatchObject({
    layoutName: 'layout2',
    layout: { shapes: [...shapes, { src: 'uploaded second' }] },
  })
})

it("restores a layout's switches, but keeps the camera and the display that were chosen last", async () => {
  const { camera, screen, ...rest } = liveState().varizadaConfig
  // What layout1 was last used with: the camera off, and device ids that are outdated by now.
  const deviceConfig = {
    ...rest,
    camera: { enable: false, deviceId: 'old' },
    screen: { ...screen, captureId: 'old' },
  }
  vi.mocked(liveSettingTable.getLiveSetting).mockResolvedValue({ deviceConfig } as never)
  dispatch('live/setVarizadaConfig', {
    camera: { ...camera, deviceId: 'new' },
    screen: { ...screen, captureId: 'new' },
  })
  await layouts.handleChangeLayout('layout1')
  expect(engine.disableLocalVideo).toHaveBeenCalledOnce()
  // The switch comes from the stored row, the ids from the present configuration, and canEnable
  // survives although the row lacks it.
  expect(state.live.varizadaConfig).toMatchObject({
    camera: { enable: false, canEnable: true, deviceId: 'new' },
    screen: { enable: true, captureId: 'new' },
  })
})

// Quality 3 picks the third preset. Quality 9 has no preset and falls back to Smooth, and the null
// shape makes the first build throw, so the layouts are built again without the template. A
// refused reply leaves the quality alone.
it.for([
  { reply: { ok: true, data: { videoQuality: 3 } }, quality: 'UltraHD' },
  {
    reply: { ok: true, data: { videoQuality: 9, layout: { 2: { id: 1, shapes: [null] } } } },
    quality: 'Smooth',
  },
  { reply: new CallFailure('refused'), quality: 'HD' },
])('has three layouts whatever the template is: $quality', async ({ reply, quality }) => {
  // Emptied so that the three layouts can only come from this load.
  dispatch('live/setSlides', [])
  dispatch('live/setVarizadaConfig', { videoEncoder: 'HD' })
  vi.mocked(callService).mockResolvedValue(reply as never)
  const loading = layouts.getLiveLayoutTpl()
  await layouts.handleChangeLayout('layout1') // waits for it
  expect([await loading, state.live.currSlide?.name]).toEqual([reply.data ?? null, 'layout1'])
  expect([state.live.slides.length, state.live.varizadaConfig.videoEncoder]).toEqual([3, quality])
})

it('keeps what the teacher changes while the template loads', async () => {
  const template = { videoQuality: 3, videoAutoHidden: false, background: 'hills' }
  vi.mocked(callService).mockResolvedValue({ ok: true, data: template })
  const loading = layouts.getLiveLayoutTpl()
  // Runs while the request is pending. The template's false for this option must then be dropped,
  // while its quality and background still apply.
  dispatch('live/setVarizadaConfig', { disablePlayback: true })
  await loading
  expect(state.live.varizadaConfig).toMatchObject({
    disablePlayback: true,
    videoEncoder: 'UltraHD',
    backgroundImage: 'hills',
  })
})
