/*
 * Checks the player address built for each kind of site video, which also depends on the
 * configured video sites, and the input that yields undefined.
 */
import { expect, it } from 'vitest'
import { readMediaUrl } from './media-url'

it.for([
  ['ykvideo/id/XN==', 'https://player.youku.com/embed/XN%3D%3D'],
  ['ytbvideo/id/../../logout?a#b', 'https://www.youtube.com/embed/..%2F..%2Flogout%3Fa%23b'],
  ['txvideo/id/v1&auto=1', 'https://v.qq.com/iframe/player.html?vid=v1%26auto%3D1&tiny=0&auto=0'],
  ['iqyvideo/id/123_abc', 'https://m.iqiyi.com/openplay.html?save_type=1&vid=abc&tvId=123'],
  ['blblvideo/id/42', 'https://player.bilibili.com/player.html?aid=42&page=1'],
  ['blbvvideo/id/BV1_2_99', 'https://player.bilibili.com/player.html?bvid=BV1&page=2&cid=99'],
])('plays %s at %s', ([path, src]) => expect(readMediaUrl(`lumo://${path}`)).toEqual({ kind: 'site', src }))

// "newvideo" fits the address pattern but has no player; the id ".." is refused because encoding
// leaves dots as they are.
it.for([
  'https://example.com/a.mp4',
  'lumo://picture/id/1',
  'lumo://newvideo/id/1',
  'lumo://ykvideo/id/..',
  null,
])('draws nothing for %s', url => expect(readMediaUrl(url)).toBeUndefined())
