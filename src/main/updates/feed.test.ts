/*
 * Checks how a feed's description becomes a release, and which feed address each platform and
 * processor gets.
 */
import { deployment } from '@/shared/deployment'
import { expect, it } from 'vitest'
import { feedAddress, readRelease } from './feed'

const { feed } = deployment.updates

it('reads a description as the packing tool writes it', () => {
  // The unquoted date is parsed into a Date and must come back as the same text. The space in the
  // file name must become %20.
  const description = `version: 7.0.0
files:
  - url: Lumora 7.0.0.zip
    sha512: RjEk+w==
    size: 1024
releaseNotes: 第一;第二
releaseDate: 2026-03-01T08:00:00.000Z
`
  expect(readRelease(description, `${feed}latest-linux.yml`)).toEqual({
    version: '7.0.0',
    releaseNotes: '第一;第二',
    releaseName: undefined,
    releaseDate: '2026-03-01T08:00:00.000Z',
    url: `${feed}Lumora%207.0.0.zip`,
    sha512: 'RjEk+w==',
  })
  // A version without a file entry leaves nothing to download.
  expect(() => readRelease('version: 7.0.0', feed)).toThrow('names no package')
})

it.each([
  ['win32', 'x64', feed],
  ['win32', 'arm64', feed],
  ['darwin', 'x64', feed],
  ['darwin', 'arm64', `${feed}arm64/`],
] as const)('%s on %s asks %s', (platform, processor, address) => {
  expect(feedAddress(platform, processor)).toBe(address)
})
