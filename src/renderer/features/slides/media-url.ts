/** Reads the "lumo://" addresses by which a slide's shapes name videos and audios. */
import { deployment } from '@/shared/deployment'

export type MediaSource = { kind: 'video' | 'audio'; id: string } | { kind: 'site'; src: string }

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
export function readMediaUrl(url: unknown): MediaSource | undefined {
  const [, kind = '', id = ''] = /lumo:\/\/([a-z]+video|ovaudio)\/id\/(.*)/s.exec(String(url)) ?? []
  if (kind === 'ovvideo') return { kind: 'video', id }
  if (kind === 'ovaudio') return { kind: 'audio', id }
  const src = players[kind]?.(id)
  // The deployment may leave a site out.
  return src && URL.canParse(src) ? { kind: 'site', src } : undefined
}
