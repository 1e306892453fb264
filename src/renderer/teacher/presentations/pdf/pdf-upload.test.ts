// @vitest-environment jsdom
import { connectStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { expect, it, vi } from 'vitest'
import { PdfUpload } from './pdf-upload'

vi.mock('@/renderer/common/call-service')
// The upload promise never settles, so the first upload can end only through the ten-second race
// in `create`.
vi.mock('@/renderer/features/slides/slide-image-uploader', () => ({
  slideImageUploader: { getToken() {}, upload: () => new Promise(() => {}) },
}))
/**
 * Read only when the mocked function is called, so each case can set its own reply before `run`
 * gets there.
 */
let created: Promise<boolean>
vi.mock('../create-until-answered', () => ({ createUntilAnswered: () => created }))

it.for([
  { service: 'answers', reply: Promise.resolve(true), calls: 1 },
  { service: 'does not answer either', reply: new Promise<boolean>(() => {}), calls: 0 },
])('lets the lesson start while the uploads hang and the service $service', async ({ reply, calls }) => {
  created = reply
  await connectStore(inMemoryPage(createMasterStore()).bridge)
  vi.useFakeTimers()
  const [onCreated, onDelayed] = [vi.fn(), vi.fn()]
  const upload = new PdfUpload({
    title: '机械振动',
    pdf: { total: 1, width: 960, height: 540 },
    images: { get: () => Promise.resolve(new Blob()) },
    signal: new AbortController().signal,
    onCreated,
    onDelayed,
  })
  void upload.run()
  // Drawing starts after 1.5 s, and the only page triggers `create` at once. Its race gives up at
  // about 11.5 s, and the retry five seconds after that falls outside these 15 s.
  await vi.advanceTimersByTimeAsync(15_000)
  expect(onCreated).toHaveBeenCalledTimes(calls)
  expect(onDelayed).toHaveBeenCalledOnce()
})
