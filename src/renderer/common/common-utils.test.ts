// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import * as utils from './common-utils'

// A unit starts at a tenth of its size: 102 is below 102.4 and stays in bytes, while 103 / 1024
// gives "0.10KB". Only whole results lose their decimals.
it.each([
  [0, '0B'],
  [102, '102B'],
  [103, '0.10KB'],
  [500, '0.49KB'],
  [1024, '1KB'],
  [1536, '1.50KB'],
  [104857, '102.40KB'],
  [104858, '0.10MB'],
  [5 * 1024 ** 3, '5GB'],
])('%d bytes are %s', (bytes, text) => expect(utils.formatFileSize(bytes)).toBe(text))

// The stub returns the key itself, so zero and negative times show up as `teacher.timeend`.
it('formats times', () => {
  vi.stubGlobal('i18n', { t: (key: string) => key })
  expect([7500, 60, 59, 0, -3].map(utils.formatCountdown)).toEqual([
    '125:00',
    '01:00',
    '00:59',
    'teacher.timeend',
    'teacher.timeend',
  ])
  expect(utils.formatHourMinute(new Date(2024, 0, 1, 8, 5))).toBe('08:05')
  expect(utils.formatHourMinute('08:05')).toBe('')
  expect([utils.weekdayName(4, true), utils.weekdayName(0), utils.weekdayName(7)]).toEqual([
    'Thur',
    '周日',
    '',
  ])
})

// Three digits are doubled, so "0af" is read as "00aaff". The fourth byte becomes a percentage: cc
// is 204, and 204 / 255 gives 80.
it.each([
  ['#ffffff', [255, 255, 255, '']],
  ['#0af', [0, 170, 255, '']],
  ['336699cc', [51, 102, 153, 80]],
  ['#00000080', [0, 0, 0, 50]],
])('reads the colour %s', (colour, rgba) => expect(utils.hexToRgba(colour)).toEqual(rgba))

it('converts a data URL to a file', async () => {
  const file = utils.dataURLtoFile('data:image/png;base64,iVBORw==', 'a.png')
  expect([file.name, file.type, file.size]).toEqual(['a.png', 'image/png', 4])
  expect(() => utils.dataURLtoFile('https://files.lumora.example/a.png', 'a.png')).toThrow()
})

// The address is checked before the element is created, so a refusal leaves no script in the page.
it('refuses remote scripts', async () => {
  await expect(utils.loadScript('https://files.lumora.example/x.js')).rejects.toThrow('Not a file')
  expect(document.querySelector('script')).toBeNull()
})

// Only a leading "00:" is cut, so 3725 seconds keep their hour and 100 hours stay whole. Negative
// times count as 0.
it('writes a duration with hours only from the first hour on', () => {
  expect([-3, 90.7, 3599, 3725, 360_000].map(utils.formatDuration)).toEqual([
    '00:00',
    '01:30',
    '59:59',
    '01:02:05',
    '100:00:00',
  ])
})
