// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { flattenUserConfig, normalSetOf, settingsChangeOf } from './user-settings'

/**
 * A record may hold a setting in a group or at the top. Groups are assigned after single keys, so
 * 0.095 from the group replaces 0.065. The zeros in the second row must come through as 0 and not
 * as a default, and the width arrives there as a string that has to become a number.
 */
const configs: [string, Record<string, unknown>, object][] = [
  [
    'an empty record: devices off, the others empty or at their defaults',
    {},
    {
      autoAudio: false,
      silence: false,
      noCamera: false,
      SlideWForExport: 640,
      DanmuMode: 1,
      SpeedRatio: undefined,
    },
  ],
  [
    'groups and top-level fields',
    {
      joinWithAudio: true,
      show_presentation: 'film',
      show_emoji: 0,
      LectureSlidesConfig: { SlideNavInterval: 0, SlideWForExport: '1280' },
      DanmukuConfig: { SpeedRatio: 0.115, DanmuMode: 3 },
    },
    {
      autoAudio: true,
      show_presentation: 'film',
      show_emoji: 0,
      SlideNavInterval: 0,
      SlideWForExport: 1280,
      SpeedRatio: 0.115,
      DanmuMode: 3,
    },
  ],
  ['a width that nothing is exported in', { SlideWForExport: 800 }, { SlideWForExport: 640 }],
  [
    "a group's key beside the same one at the top",
    { DanmukuConfig: { SpeedRatio: 0.095 }, SpeedRatio: 0.065 },
    { SpeedRatio: 0.095 },
  ],
  ['the misspelt group alone', { DanmakuConfig: { SpeedRatio: 0.065 } }, { SpeedRatio: 0.065 }],
  [
    'both spellings of the group',
    { DanmukuConfig: { SpeedRatio: 0.115 }, DanmakuConfig: { SpeedRatio: 0.065 } },
    { SpeedRatio: 0.115 },
  ],
]
// `toMatchObject` checks just the keys that a row names, so a row can stay with the settings it is
// about.
it.each(configs)("reads the service's settings: %s", (_name, config, expected) => {
  expect(normalSetOf(flattenUserConfig(config))).toMatchObject(expected)
})

// Keys are put in lower case, and `lang` goes through a table: 'en' becomes 'en-US', while 'fr'
// has no entry and is dropped.
it.each([
  [
    { lang: 'en', shareddesktop: true },
    { lang: 'en-US', shareddesktop: true },
  ],
  [
    { slidenavinterval: 2500, SlideWForExport: 1280 },
    { slidenavinterval: 2500, slidewforexport: 1280 },
  ],
  [{ lang: 'fr' }, {}],
])('tells the add-in of %j as %j', (changes, fields) => {
  // `toEqual` takes in the whole message, so a leftover 'fr' would fail here.
  expect(settingsChangeOf(changes)).toEqual({ op: 'settingschange', ...fields })
})
