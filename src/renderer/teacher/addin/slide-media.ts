/** The videos and audios on a slide, which its shapes name by "lumo://" addresses. */
import { deployment } from '@/shared/deployment'
import type { Id } from '@/shared/records/id'
import type { Box } from '@/shared/records/problem'
import type { SlideShape } from '@/shared/records/presentation'

type Source = { kind: 'video' | 'audio'; id: string } | { kind: 'site'; src: string }

/** `box` is in slide units, `rotation` in degrees. */
export type SlideMedia = Source & { shapeId: Id; box: Box; rotation: number }

interface Size {
  width: number
  height: number
}

const sites = deployment.videoSites

const withQuery = (address: string, query: Record<string, string>) =>
  `${address}?${new URLSearchParams(query)}`
/** Dots alone would lead to another path of the site. */
const embed = (site: string, id: string) =>
  /^\.*$/.test(id) ? undefined : `${site}/embed/${encodeURIComponent(id)}`

const bilibili = (idName: string) => (id: string) => {
  const [video = '', page, cid] = id.split('_')
  return withQuery(`${sites.bilibili}/player.html`, {
    [idName]: video,
    page: page || '1',
    ...(cid && { cid }),
  })
}

const players: Record<string, (id: string) => string | undefined> = {
  ykvideo: id => embed(sites.youku, id),
  ytbvideo: id => embed(sites.youtube, id),
  tdvideo: code =>
    withQuery(`${sites.tudou}/programs/view/html5embed.action`, {
      type: '0',
      code,
      lcode: '',
      resourceId: '358346323_06_05_99',
    }),
  txvideo: vid => withQuery(`${sites.tencent}/iframe/player.html`, { vid, tiny: '0', auto: '0' }),
  iqyvideo(id) {
    const [tvId = '', vid = ''] = id.split('_')
    return withQuery(`${sites.iqiyi}/openplay.html`, { save_type: '1', vid, tvId })
  },
  blblvideo: bilibili('aid'),
  blbvvideo: bilibili('bvid'),
}

/** Returns undefined for anything but media of a known kind. */
export function readMediaUrl(url: unknown): Source | undefined {
  const [, kind = '', id = ''] = /lumo:\/\/([a-z]+video|ovaudio)\/id\/(.*)/s.exec(String(url)) ?? []
  if (kind === 'ovvideo') return { kind: 'video', id }
  if (kind === 'ovaudio') return { kind: 'audio', id }
  const src = players[kind]?.(id)
  return src ? { kind: 'site', src } : undefined
}

export function mediaOf(shapes: readonly Readonly<SlideShape>[] = []): SlideMedia[] {
  return shapes.flatMap(shape => {
    if (!('URL' in shape)) return []
    const source = readMediaUrl(shape.URL)
    const box = { left: shape.Left, top: shape.Top, width: shape.Width, height: shape.Height }
    return source ? [{ ...source, shapeId: shape.PPTShapeId, box, rotation: shape.Rotation || 0 }] : []
  })
}

/** How a slide show fits a deck to its display. Returns undefined if the deck has no usable size. */
export function zoomSlide(deck: Partial<Size>, display: Size) {
  const { width = 0, height = 0 } = deck
  const scaleRate = Math.min(display.width / width, display.height / height)
  if (!(width > 0 && height > 0 && scaleRate > 0)) return undefined
  const offset = { x: (display.width - width * scaleRate) / 2, y: (display.height - height * scaleRate) / 2 }
  return { scaleRate, offset }
}
