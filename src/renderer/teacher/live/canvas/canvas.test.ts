// @vitest-environment jsdom
import { eventBus } from '@/renderer/common/event-bus'
import { qiniuUploader, uploadPicture } from '@/renderer/common/qiniu-uploader'
import { CanvasLimit } from '@/shared/constants'
import { connectStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { builtInLayout } from '../layouts/default-layouts'
import { resizedRect } from './frame-geometry'
import LiveSettingCanvas from './live-setting-canvas.vue'
import { newPictureLimit, useLiveUpload } from './use-live-upload'

const toast = vi.fn()
vi.mock('@/renderer/ui/use-toast', () => ({ useToast: () => toast }))
vi.mock('@/renderer/common/qiniu-uploader', () => ({
  qiniuUploader: { getToken: vi.fn() },
  uploadPicture: vi.fn(),
}))

const { state, dispatch } = await connectStore(inMemoryPage(createMasterStore()).bridge)
enableAutoUnmount(afterEach)
beforeEach(() => {
  // Calls and implementations left by one test would distort the next. The returned function runs
  // after each test and restores real timers even if it failed.
  vi.resetAllMocks()
  return () => vi.useRealTimers()
})

// All cases start from left 100, top 200, width 400 and height 300. Moving the west edge by 600
// puts it at 700, beyond the east edge at 500, so the rectangle flips to left 500, width 200.
// Moving north by 300 would give top -100; it is cut to 0 and the bottom stays at 500. The last
// case wants a width of 2000, more than the whole canvas, so it starts at 0 and fills 1920.
it.for([
  { direction: 'north-west', dx: 50, dy: -20, rect: [150, 180, 350, 320] },
  { direction: 'east', dx: 10, dy: 99, rect: [100, 200, 410, 300] },
  { direction: 'west', dx: 600, dy: 0, rect: [500, 200, 200, 300] },
  { direction: 'north', dx: 0, dy: -300, rect: [100, 0, 400, 500] },
  { direction: 'south-east', dx: 1500, dy: 700, rect: [100, 200, 1820, 880] },
  { direction: 'east', dx: 1600, dy: 0, rect: [0, 200, 1920, 300] },
] as const)('resizes $direction by $dx, $dy', ({ direction, rect, ...offset }) => {
  const { left, top, width, height } = resizedRect(
    { left: 100, top: 200, width: 400, height: 300 },
    direction,
    offset,
  )
  expect([left, top, width, height]).toEqual(rect)
})

it('moves only a selected frame, writes once at the release, and honours the limit', async () => {
  dispatch('live/setCurrSlide', builtInLayout('layout2'))
  // At this scale one pointer pixel is two canvas units, which explains the distances below.
  dispatch('live/setCanvasScale', 0.5)
  const editor = mount(LiveSettingCanvas, { attachTo: document.body })
  const commands: string[] = []
  eventBus.on('LIVE_SETTING', ({ command }) => commands.push(command))
  // A function, so that each check reads the current slide from the store again.
  const camera = () => state.live.currSlide!.shapes[1]
  async function pointer(type: string, x: number, selector?: string) {
    // Without a selector the event goes to the window, where a drag continues once the pointer has
    // left the frame.
    const target = selector ? editor.get(selector).element : window
    target.dispatchEvent(new MouseEvent(`pointer${type}`, { bubbles: true, clientX: x }))
    await nextTick()
  }
  async function drag(selector: string, x: number) {
    await pointer('down', 0, selector)
    await pointer('move', x)
    await pointer('up', x)
  }
  const frame = '[data-use=video]'

  // The first drag only selects the frame. The second has no distance, so it writes nothing
  // either.
  await drag(frame, -100)
  await drag(frame, 0)
  expect([camera()?.left, commands]).toEqual([1376, []])

  await pointer('down', 0, frame)
  await pointer('move', 100)
  // During the drag only the element moves: 100 px add 200 units to 1376, while the store keeps
  // the old value.
  expect([editor.get<HTMLElement>(frame).element.style.left, camera()?.left]).toEqual(['1576px', 1376])
  // The release position counts, not the last move: -100 px give 1376 - 200 = 1176. The second
  // release finds no drag and changes nothing.
  await pointer('up', -100)
  await pointer('up', -300)
  expect([camera()?.left, commands]).toEqual([1176, ['ShapeMove']])

  // The limit blocks moving but not resizing. The 28 px on the east handle are 56 units, which
  // bring the width to 600 with the left edge in place.
  dispatch('live/setShapeLimit', CanvasLimit.NOTMOVE)
  await nextTick()
  await drag(frame, -100)
  await drag('[data-direction=east]', 28)
  expect(camera()).toMatchObject({ left: 1176, width: 600 })
  expect(commands).toEqual(['ShapeMove', 'AdjustShapes'])

  await pointer('down', 0, '#J_preview')
  expect(editor.find('.selected').exists()).toBe(false)
  dispatch('live/setVarizadaConfig', { camera: { enable: false } })
  await nextTick()
  expect(editor.findAll('.shape-frame').map(one => one.attributes('data-use'))).toEqual(['screen'])
})

// The size limit is exclusive: one byte less than 5 MiB passes, exactly 5 MiB is refused. Without
// a given limit the bound is 10 MiB with its own message, and SVG is refused by type however small
// it is.
it.for([
  { limit: newPictureLimit, size: 5 * 1024 ** 2 - 1, type: 'image/jpeg', refusal: undefined },
  { limit: newPictureLimit, size: 5 * 1024 ** 2, type: 'image/png', refusal: '图片过大，请重新选择' },
  { limit: undefined, size: 10 * 1024 ** 2, type: 'image/png', refusal: '图片不可超过10M，请重试' },
  { limit: undefined, size: 1, type: 'image/svg+xml', refusal: '当前仅支持图片格式，请重新上传' },
])('checks $size bytes of $type', ({ limit, refusal, ...file }) => {
  expect(useLiveUpload(limit).check(file as File)).toBe(!refusal)
  // An accepted file raises no toast, so both sides are undefined. This needs the reset before
  // each test.
  expect(toast.mock.lastCall?.[0].message).toBe(refusal)
})

it('retries an upload after 2, 4 and 6 s, and not at all without a token', async () => {
  // Starting the clock at 0 makes `Date.now()` read as the time elapsed.
  vi.useFakeTimers({ now: 0 })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { upload } = useLiveUpload(newPictureLimit)
  // After the reset `getToken` yields undefined, which is the case without a token.
  expect(await upload({} as File)).toBeUndefined()

  const attempts: number[] = []
  vi.mocked(qiniuUploader).getToken.mockResolvedValue('token')
  // `push` returns the new length, so one expression records the time and numbers the error.
  vi.mocked(uploadPicture).mockImplementation(() => Promise.reject(new Error(`${attempts.push(Date.now())}`)))
  const uploading = upload({} as File)
  await vi.runAllTimersAsync()
  // The waits add up: 0, then 2 s, 2 + 4 = 6 s and 6 + 6 = 12 s. After the fourth failure the
  // upload resolves with undefined instead of rejecting.
  expect([await uploading, attempts]).toEqual([undefined, [0, 2000, 6000, 12_000]])
  expect(toast).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ type: 'error' }))
})
