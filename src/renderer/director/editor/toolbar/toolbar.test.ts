// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import ColorPanel from './color-panel.vue'
import { toHex } from './colors'
import { placeToolbar } from './placement'

// The Hex field leaves out the opacity digits, which go to the last field as a rounded percentage:
// b2 is 178, and 178 of 255 gives 70.
it.for([
  ['#ffffffb2', ['ffffff', '255', '255', '255', '70']],
  ['#333', ['333', '51', '51', '51', '100']],
  [toHex('rgb(174, 181, 192)'), ['AEB5C0', '174', '181', '192', '100']],
  [toHex('rgba(255, 0, 0, 0.5)'), ['ff0000', '255', '0', '0', '50']],
] as const)('shows %s in the fields', ([color, fields]) => {
  const inputs = mount(ColorPanel, { props: { color } }).findAll('input')
  expect(inputs.map(({ element }) => element.value)).toEqual(fields)
})

// The start colour has the opacity 80, which a three-digit entry keeps. Four digits, a channel
// above 255 and a letter send nothing, while an empty channel counts as 0 and an opacity outside 0
// to 100 is clamped.
it.for([
  ['Hex', 'f00', '#ff000080'],
  ['Hex', 'f000', undefined],
  ['R', '12', '#0c334480'],
  ['R', '', '#00334480'],
  ['R', '256', undefined],
  ['R', 'x', undefined],
  ['Alpha', '150', '#223344ff'],
  ['Alpha', '-3', '#22334400'],
])('%s "%s" sends %s', async ([field, typed, sent]) => {
  const panel = mount(ColorPanel, { props: { color: '#22334480' } })
  const input = panel.findAll('input')[['Hex', 'R', 'G', 'B', 'Alpha'].indexOf(field!)]!
  await input.setValue(typed)
  await input.trigger('blur')
  expect(panel.emitted('compose')).toEqual(sent && [[sent]])
})

// In the second case x is min(900, 960 - 362) = 598 and y is 500 - 35 = 465. That leaves 75 pixels
// below, under the limit of 300, so the list gets 75 + 50 = 125.
it.for([
  { left: 0, top: 0, expected: { x: 0, y: -35, listHeight: 304 } },
  { left: 1800, top: 1000, expected: { x: 598, y: 465, listHeight: 125 } },
])('places the toolbar of a text at $left, $top', ({ expected, ...shape }) => {
  expect(placeToolbar(shape, { width: 1920, height: 1080 }, 0.5)).toEqual(expected)
})
