import { deployment } from '@/shared/deployment'
import { serviceHosts } from '@/shared/service-constants'

/** In pixels. What can be enlarged is `full`. */
const widths = { avatar: 240, card: 568, full: 4096 }

const storageHost = new URL(deployment.objectStorage.public).host

/**
 * The address at which a page may show a picture whose own address comes from a student or a message. A file of two
 * kilobytes can unpack to gigabytes or draw for ever, so the page gets a copy that the storage makes, or one that the
 * main process has checked. Empty if there is nothing to show.
 */
export function foreignPicture(address: string | undefined, size: keyof typeof widths): string {
  const url = URL.parse(address ?? '')
  if (url?.protocol !== 'https:') return ''
  if (serviceHosts.includes(url.host)) return url.href
  if (url.host !== storageHost) return `/foreign-picture/${encodeURIComponent(url.href)}`
  const [frameOfVideo = ''] = /^\?vframe\/[\w/]+/.exec(url.search) ?? []
  return `${url.origin}${url.pathname}${frameOfVideo ? `${frameOfVideo}|` : '?'}imageView2/2/w/${widths[size]}`
}
