import type { PlainKey } from '@/renderer/ui/i18n'
import type { GlyphName } from '@/renderer/ui/icons'
import { LiveSettingTab } from '@/shared/constants'
import type { Platform } from '@/shared/platform'

export interface SettingItem {
  /** Other pages open the settings at an item by its id. */
  id: number
  title: PlainKey
  /** What the live tab shows for it. */
  code?: LiveSettingTab
}

export interface SettingTab {
  category: 'common' | 'teach' | 'live' | 'apps'
  title: PlainKey
  icon: GlyphName
  items: SettingItem[]
}

/** Only where the classroom has answer devices. */
export const voteStationItem: SettingItem = { id: 2.7, title: 'pens.stationTitle' }

const allTabs: SettingTab[] = [
  {
    category: 'common',
    title: 'index.commonteach',
    icon: 'icon24-shezhi',
    items: [
      { id: 1, title: 'index.commonpcset' },
      { id: 1.5, title: 'index.updatenotice' },
      { id: 2, title: 'index.lanset' },
      { id: 2.5, title: 'index.shortcutset' },
      { id: 2.6, title: 'index.DefaultServer' },
      voteStationItem,
    ],
  },
  {
    category: 'teach',
    title: 'index.teachcourse',
    icon: 'icon20-huiyi2x',
    items: [
      { id: 3, title: 'index.pptset' },
      { id: 4, title: 'index.barrageset' },
      { id: 5, title: 'index.screenset' },
    ],
  },
  {
    category: 'live',
    title: 'live.SettingLive',
    icon: 'iconshipin',
    items: [
      { id: 302, title: 'live.SettingCamera', code: LiveSettingTab.CAMERA },
      { id: 303, title: 'live.SettingAudio', code: LiveSettingTab.AUDIO },
      { id: 301, title: 'live.VideoLiveScreen', code: LiveSettingTab.PRESET },
    ],
  },
  {
    category: 'apps',
    title: 'addin.Application',
    icon: 'icon20-ketanggongneng1',
    items: [{ id: 20, title: 'addin.PowerPointAddin' }],
  },
]

/** General settings are per computer; all others are per teacher and need a sign-in. */
export const isPersonal = ({ id }: SettingItem): boolean => id >= 3

/** The opener may request a single item, or everything but one tab. */
export function tabList(
  platform: Platform,
  { id, category, exclude }: { id?: number; category?: string; exclude?: string },
  hasVoteStation = false,
): SettingTab[] {
  const tabs = allTabs
    .filter(tab => tab.category !== 'apps' || platform === 'darwin')
    .map(tab => ({ ...tab, items: tab.items.filter(item => item !== voteStationItem || hasVoteStation) }))
  if (!category || !id) return tabs.filter(tab => tab.category !== exclude)
  return tabs
    .filter(tab => tab.category === category)
    .map(tab => ({ ...tab, items: tab.items.filter(item => item.id === id) }))
}
