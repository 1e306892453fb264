// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { imageUploadMixin } from './image-upload-mixin'

const { toast, uploadPicture } = vi.hoisted(() => ({ toast: vi.fn(), uploadPicture: vi.fn() }))
vi.mock('@/renderer/ui/use-toast', () => ({ useToast: () => toast }))
vi.mock('@/renderer/common/qiniu-uploader', () => ({
  qiniuUploader: { getToken: async () => 'token' },
  uploadPicture,
}))

beforeEach(() => {
  vi.useFakeTimers()
  // Has to precede the `console.error` spy, which would otherwise lose its empty implementation.
  vi.resetAllMocks()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

function host() {
  const { handleChooseImageChange, imageURL, imageLoading } = imageUploadMixin('old')
  return {
    // The default file passes both checks, so a test names only what matters to it.
    choose: (file: Partial<File>) =>
      void handleChooseImageChange({ target: { files: [{ type: 'image/png', size: 1, ...file }] } } as never),
    state: () => [imageURL.value, imageLoading.value],
  }
}

// The limit itself is refused: 10 * 1024 * 1024 is 10,485,760 bytes, and one byte less passes.
it.each([
  [{ size: 10_485_759 }, undefined],
  [{ size: 10_485_760 }, '图片不可超过10M，请重试'],
  [{ type: 'image/gif' }, '当前仅支持图片格式，请重新上传'],
  [{ type: '' }, '当前仅支持图片格式，请重新上传'],
])('checks the file %j', (file, message) => {
  const { choose, state } = host()
  choose(file)
  expect(toast.mock.lastCall?.[0].message).toBe(message)
  // The handler runs up to its first await at once, so loading already shows without any timer
  // advancing.
  expect(state()).toEqual(['old', !message])
})

it('retries after 2, 4 and 6 seconds, then says so once and keeps the old picture', async () => {
  const start = Date.now()
  const attempts: number[] = []
  uploadPicture.mockImplementation(async () => {
    attempts.push(Date.now() - start)
    throw new Error('offline')
  })
  const { choose, state } = host()
  choose({})
  await vi.runAllTimersAsync()
  // Each attempt begins with a 500 ms pause: 500, then 500 + 2000 + 500 = 3000, then 3000 + 4000 +
  // 500 = 7500, and 7500 + 6000 + 500 = 14,000.
  expect(attempts).toEqual([500, 3000, 7500, 14_000])
  expect(toast).toHaveBeenCalledOnce()
  expect(state()).toEqual(['old', false])
})

it('keeps the picture that was chosen last, also if an earlier one arrives later', async () => {
  // Here a file's size is its upload time in milliseconds, and its name is the resulting address.
  uploadPicture.mockImplementation(
    ({ name, size }: File) => new Promise(done => setTimeout(done, size, name)),
  )
  const { choose, state } = host()
  choose({ name: 'slow', size: 5000 })
  // Past the 500 ms pause, so the slow upload is already running. It arrives at 5500, long after
  // the quick one at 1501, and must be ignored.
  await vi.advanceTimersByTimeAsync(1000)
  choose({ name: 'quick' })
  await vi.runAllTimersAsync()
  expect(state()).toEqual(['quick', false])
})
