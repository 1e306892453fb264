/*
 * Builds the configuration without packing and looks up its paths from the working directory.
 */
import { existsSync } from 'node:fs'
import { expect, it } from 'vitest'
import { installerConfig } from './installer-config'

it('names only files that exist, which nobody would notice on Linux', () => {
  const { extraResources, win, nsis, mac } = installerConfig('out/pack')
  const resources = [...extraResources, ...mac.extraResources].map(({ from }) => from)
  const files = [...resources, win.icon, nsis.include, mac.icon, mac.entitlements, mac.entitlementsInherit]
  // What lies below `out/` exists only after a build, so it is not looked up.
  expect(files.filter(file => !file.startsWith('out/') && !existsSync(file))).toEqual([])
})
