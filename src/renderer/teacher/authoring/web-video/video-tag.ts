/**
 * Finds the video that a play page's address names, and writes its tag for the slide. `features/slides/media-url.ts`
 * reads the tags.
 */
import type { BilibiliPage } from '@/shared/channels/authoring'
import { deployment } from '@/shared/deployment'

type FetchPages = (bvid: string) => Promise<BilibiliPage[]>
type Found = string | undefined

const { youku, tencent, tencentVideo, iqiyi, bilibili, youtube, youtubeShort } = deployment.videoPages

/** Letters and digits. */
const id = '[A-Za-z0-9]+'

/** The groups of the first form that occurs in the address. Each form follows the domain. */
function match(address: string, domain: string, ...forms: string[]): string[] | undefined {
  for (const form of domain ? forms : []) {
    const found = new RegExp(domain.replaceAll('.', '\\.') + form).exec(address)
    if (found) return found.slice(1)
  }
  return undefined
}

const tagOf = (kind: string, ...parameters: (string | number | undefined)[]): string =>
  `${kind}/id/${parameters.filter(Boolean).join('_')}`

function youkuTag(address: string): Found {
  const forms = [`/(?:v_show|video)/id_(${id}==)`, `/embed/(${id}==)`, '/(?:v_show|video)/id_(.*)\\.html']
  const [video] = match(address, youku, ...forms) ?? []
  return video && tagOf('ykvideo', video)
}

function tencentTag(address: string): Found {
  const forms = [
    `/(?:x/)?cover/.+?vid=(${id})`,
    `/x/(?:page|cover)/(?:${id}/)*(${id})\\.html`,
    `/(?:boke/)?page/(?:${id}/)+(${id})\\.html`,
    `/iframe/.+?vid=(${id})`,
  ]
  const [vid] = match(address, tencentVideo, ...forms) ?? []
  return vid && tagOf('txvideo', vid)
}

function iqiyiTag(address: string): Found {
  const vidFirst = match(address, iqiyi, `/.+\\.html.+?vid=(${id}).+?tvId=(${id})`)
  const [tvId, vid] =
    vidFirst?.reverse() ?? match(address, iqiyi, `/.+\\.html.+?tvId=(${id}).+?vid=(${id})`) ?? []
  return tvId && vid && tagOf('iqyvideo', tvId, vid)
}

function youtubeTag(address: string): Found {
  const [video] =
    match(address, youtube, '/.+?\\?.*?v=([\\w-]+)', '/embed/([\\w-]+)') ??
    match(address, youtubeShort, '/([\\w-]+)') ??
    []
  return video && tagOf('ytbvideo', video)
}

async function bilibiliTag(address: string, fetchPages: FetchPages): Promise<Found> {
  const find = (...forms: string[]) => match(address, bilibili, ...forms)
  const player = find(`/player\\.html.*?aid=(\\d+).*?bvid=${id}.*?cid=\\d+.*?(?:p|page)=(\\d+)`)
  if (player) return tagOf('blblvideo', ...player)

  const [bvid, bvidPage] =
    find(`/video/(BV${id}).+?p=(${id})`, `/player\\.html?.bvid=(${id}).+?page=(${id})`, `/video/(BV${id})`) ??
    []
  const [aid, aidPage] =
    (!bvid && find(`/video/av(${id}).+?p=(${id})`)) ||
    find(`/player\\.html?.aid=(${id}).+?page=(${id})`, `/video/av(${id})`) ||
    []
  if (aid) return tagOf('blblvideo', aid, aidPage ?? bvidPage ?? 1)
  if (!bvid) return undefined

  const page = bvidPage ?? '1'
  const pages = await fetchPages(bvid)
  const listed = pages.find(one => String(one.page) === page) ?? pages[0]
  // Unlike the other kinds, the add-in gets this one with its prefix.
  return `lumo://${tagOf('blbvvideo', bvid, listed?.page ?? page, listed?.cid)}`
}

/** Undefined for an unknown site or an address without a video. Only the first site that occurs in it is tried. */
export async function videoTagOf(address: string, fetchPages: FetchPages): Promise<Found> {
  const sites: [domains: string[], parse: (address: string) => Found | Promise<Found>][] = [
    [[youku], youkuTag],
    [[tencent], tencentTag],
    [[iqiyi], iqiyiTag],
    [[bilibili], text => bilibiliTag(text, fetchPages)],
    [[youtube, youtubeShort], youtubeTag],
  ]
  return sites.find(([domains]) => domains.some(domain => address.includes(domain)))?.[1](address)
}
