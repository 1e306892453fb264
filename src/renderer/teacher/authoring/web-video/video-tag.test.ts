/*
 * Passes addresses to `videoTagOf` with a fixed list of pages in place of the request, and
 * compares the tags. Each tag found also goes through `readMediaUrl`, so that the writer and the
 * reader of tags stay in step.
 */
import { readMediaUrl } from '@/renderer/features/slides/media-url'
import { expect, it } from 'vitest'
import { videoTagOf } from './video-tag'

/**
 * Page 3 has the cid 73, so the end of a tag shows which page was chosen. Page 9 is not listed and
 * falls back to the first, with 71.
 */
const pages = [1, 2, 3].map(page => ({ page, cid: 70 + page }))

it.for([
  ['https://v.youku.com/v_show/id_XAB12==.html', 'ykvideo/id/XAB12=='],
  ['https://v.youku.com/v_show/id_XAB12.html?from=a', 'ykvideo/id/XAB12'],
  ['<iframe src="https://player.youku.com/embed/XAB12==">', 'ykvideo/id/XAB12=='],
  ['https://v.qq.com/x/cover/abc123/k0034xyz.html', 'txvideo/id/k0034xyz'],
  ['https://v.qq.com/x/cover/abc123.html?vid=k0034xyz', 'txvideo/id/k0034xyz'],
  ['https://v.qq.com/page/e/0/k/e0304xyz.html', 'txvideo/id/e0304xyz'],
  ['https://v.qq.com/iframe/player.html?vid=e0304xyz', 'txvideo/id/e0304xyz'],
  ['https://www.iqiyi.com/v_19.html?vid=a1&x=2&tvId=345', 'iqyvideo/id/345_a1'],
  ['https://www.iqiyi.com/v_19.html?tvId=345&vid=a1', 'iqyvideo/id/345_a1'],
  ['https://www.iqiyi.com/v_19.html?vid=a1', undefined],
  ['https://www.iqiyi.com/v_19.html?vid=a1&tvId=345&from=qq.com', undefined],
  ['https://www.youtube.com/watch?app=desktop&v=a_B-1&t=5', 'ytbvideo/id/a_B-1'],
  ['https://youtu.be/a_B-1?si=x', 'ytbvideo/id/a_B-1'],
  ['https://www.bilibili.com/video/av170001', 'blblvideo/id/170001_1'],
  ['https://www.bilibili.com/video/av170001?p=2', 'blblvideo/id/170001_2'],
  ['//player.bilibili.com/player.html?aid=17&bvid=BV1x&cid=5&page=2', 'blblvideo/id/17_2'],
  ['https://www.bilibili.com/video/BV1x/?p=3', 'lumo://blbvvideo/id/BV1x_3_73'],
  ['https://www.bilibili.com/video/BV1x/', 'lumo://blbvvideo/id/BV1x_1_71'],
  ['https://www.bilibili.com/video/BV1x/?p=9', 'lumo://blbvvideo/id/BV1x_1_71'],
  ['https://videos.example/v_show/id_XAB12==.html', undefined],
  ['https://v.youku.com/', undefined],
])('%s', async ([address, tag]) => {
  expect(await videoTagOf(address!, async () => pages)).toBe(tag)
  // One kind of tag already has the prefix; removing it first gives every tag exactly one.
  if (tag) expect(readMediaUrl(`lumo://${tag.replace('lumo://', '')}`)).toMatchObject({ kind: 'site' })
})

// With nothing listed, the page number from the address is kept, and `tagOf` drops the undefined
// cid.
it('does without the list of pages', async () => {
  const tag = await videoTagOf('https://www.bilibili.com/video/BV1x?p=3', async () => [])
  expect(tag).toBe('lumo://blbvvideo/id/BV1x_3')
})
