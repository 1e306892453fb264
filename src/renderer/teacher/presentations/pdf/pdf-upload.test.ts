// @vitest-environment jsdom
import { connectStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { expect, it, vi } from 'vitest'
import { PdfUpload } from './pdf-upload'

vi.mock('@/renderer/common/call-service')
vi.mock('@/renderer/features/slides/slide-image-uploader', () => ({
  slideImageUploader: { getToken() {}, upload: () => new Promise(() => {}) },
}))
vi.mock('../create-until-answered', () => ({ createUntilAnswered: () => Promise.resolve(true) }))

it('lets the lesson start while the uploads neither succeed nor fail', async () => {
  await connectStore(inMemoryPage(createMasterStore()).bridge)
  vi.useFakeTimers()
  const onCreated = vi.fn()
  const upload = new PdfUpload({
    title: '机械振动',
    pdf: { total: 1, width: 960, height: 540 },
    images: { get: () => Promise.resolve(new Blob()) },
    signal: new AbortController().signal,
    onCreated,
    onDelayed() {},
  })
  void upload.run()
  await vi.advanceTimersByTimeAsync(15_000)
  expect(onCreated).toHaveBeenCalledWith(true)
})
