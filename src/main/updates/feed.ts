import { deployment } from '@/shared/deployment'
import type { Platform } from '@/shared/platform'
import type { UpdateInfo } from '@/shared/records/update'
import { load } from 'js-yaml'

/** Apple silicon has its own packages. */
export const feedAddress = (platform: Platform, processor: string): string =>
  platform === 'darwin' && processor === 'arm64'
    ? `${deployment.updates.feed}arm64/`
    : deployment.updates.feed

/** A version and its package, as a generic update feed describes them. */
export interface Release extends UpdateInfo {
  /** Address of the package. */
  url: string
  /** The package's hash, as base64. */
  sha512: string
}

/** Reads a feed's description, such as "latest-linux.yml". The package lies beside it unless it says otherwise. */
export function readRelease(description: string, feed: string): Release {
  const read = load(description) as Partial<UpdateInfo> & { files?: { url: string; sha512: string }[] }
  const { version, files, releaseNotes, releaseName, releaseDate } = read
  const [file] = files ?? []
  if (!version || !file?.url || !file.sha512) throw new Error('the feed names no package')
  return {
    version: String(version),
    releaseNotes,
    releaseName,
    // An unquoted time arrives as a date.
    releaseDate: releaseDate && new Date(releaseDate).toISOString(),
    url: new URL(file.url, feed).href,
    sha512: file.sha512,
  }
}
