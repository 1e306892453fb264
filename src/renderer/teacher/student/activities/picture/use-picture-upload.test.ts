// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { uploadPicture } from '@/renderer/common/qiniu-uploader'
import { beforeEach, expect, it, vi } from 'vitest'
import { createSubjectiveDraft } from '../subjective/subjective-draft'
import { isUploading, usePictureUpload } from './use-picture-upload'

const toast = vi.fn()
// Vitest hoists this call above the imports. `toast` is read only when `useToast` is called, and
// by then it is initialised.
vi.mock('@/renderer/ui/use-toast', () => ({ useToast: () => toast }))
vi.mock('@/renderer/common/qiniu-uploader', () => ({
  qiniuUploader: { getToken: () => Promise.resolve('token') },
  uploadPicture: vi.fn(),
}))

/** Chromium can't draw an iPhone's photos. */
vi.stubGlobal('createImageBitmap', ({ type }: File) =>
  type === 'image/heic' ? Promise.reject(new Error('not decodable')) : Promise.resolve({ close() {} }),
)

/**
 * Each call makes a new file object. `uploadImage` remembers uploads by file, so one test can't
 * get the upload of another.
 */
const pick = (type = 'image/png', size = 1) => ({ target: { files: [{ type, size }] } }) as unknown as Event

beforeEach(() => {
  vi.useFakeTimers()
  vi.resetAllMocks()
  // Set after the reset, which would drop this result.
  vi.mocked(uploadPicture).mockResolvedValue('https://a.example/1.png')
  localStorage.clear()
  return () => vi.useRealTimers()
})

// The limit is exclusive: 10,485,759 bytes pass and 10,485,760 do not.
it.for([
  { type: 'image/jpeg', size: 10_485_759, taken: true },
  { type: 'image/png', size: 10_485_760, taken: false },
  { type: 'image/webp', size: 1, taken: true },
  { type: 'image/heic', size: 1, taken: false },
])('checks the file: "$type" of $size bytes', async ({ type, size, taken }) => {
  const host = createSubjectiveDraft(1)
  // Not awaited yet, so that the state during the check can be seen. The HEIC file passes the size
  // check and counts as uploading until drawing it fails; the file that is too large never gets
  // that far.
  const checked = usePictureUpload(() => host).handleChooseImageChange(pick(type, size))
  // The text must not be sent without the picture while that is checked.
  expect(isUploading(host)).toBe(size < 10_485_760)
  await checked
  expect([host.hasImage, toast.mock.calls.length]).toEqual([taken, taken ? 0 : 1])
})

it('gives up after four attempts in twelve seconds', async () => {
  vi.mocked(uploadPicture).mockRejectedValue(new Error('offline'))
  const host = createSubjectiveDraft(1)
  await usePictureUpload(() => host).handleChooseImageChange(pick())
  await vi.advanceTimersByTimeAsync(11_999)
  expect(host.hasImage).toBe(true)
  // Completes the twelve seconds. The failure sets `failedPicture` but leaves `hasImage` true and
  // the address empty, so `isUploading` still holds the text back.
  await vi.advanceTimersByTimeAsync(1)
  expect(uploadPicture).toHaveBeenCalledTimes(4)
  // The text must not go out alone before the student has decided.
  expect([host.failedPicture, isUploading(host)]).toEqual([expect.anything(), true])
  expect(toast).toHaveBeenCalledOnce()
})

it('saves a late upload with the problem that it began for', async () => {
  let host = createSubjectiveDraft(1)
  await usePictureUpload(() => host).handleChooseImageChange(pick())
  // The getter now returns another problem's draft, while the upload keeps the host that it took
  // at the start.
  host = createSubjectiveDraft(2)
  // The async variant also lets promises settle, so the upload is done and the draft is in local
  // storage afterwards.
  await vi.advanceTimersByTimeAsync(3000)
  expect(Object.keys(localStorage)).toEqual(['lessonsubjective1'])

  const reopened = createSubjectiveDraft(1)
  reopened.restore()
  expect(reopened.imageThumbURL).toBe('https://a.example/1.png?imageView2/2/w/568')
  expect(host.hasImage).toBe(false)
})
