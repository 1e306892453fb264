/*
 * Checks which tabs, and how many items in each, `tabList` offers per platform and query;
 * `hasVoteStation` stays false, so common shows 5 of its 6 items.
 */
import { expect, it } from 'vitest'
import { tabList } from './setting-tabs'

it.each([
  ['win32', {}, 'common 5, teach 3, live 3'],
  ['darwin', {}, 'common 5, teach 3, live 3, apps 1'],
  ['win32', { id: 4, exclude: 'live' }, 'common 5, teach 3'],
  ['win32', { id: 303, category: 'live' }, 'live 1'],
  ['win32', { id: 20, category: 'apps' }, ''],
] as const)('on %s, opened with %j, offers: %s', (platform, query, expected) => {
  const tabs = tabList(platform, query).map(({ category, items }) => `${category} ${items.length}`)
  expect(tabs.join(', ')).toBe(expected)
})
