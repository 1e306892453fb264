/*
 * Checks how listMicrophones filters and merges the browser's device entries, and how it finds the
 * real device behind the system's default entry.
 */
import { expect, it } from 'vitest'
import { listMicrophones } from './use-microphone-devices'

/**
 * Unless given, the group equals the id, so such a device shares its group with no other.
 */
const device = (deviceId: string, label: string, groupId = deviceId, kind = 'audioinput') =>
  ({ deviceId, label, groupId, kind }) as MediaDeviceInfo

it('offers each real microphone once, and marks the system’s own choice', () => {
  const { list, standardId } = listMicrophones([
    device('default', 'Default - USB microphone', 'usb'),
    device('communications', 'Communications - Headset', 'headset'),
    device('', '', ''),
    device('1', 'Headset', 'headset'),
    device('2', 'Lumora Virtual Cable'),
    device('3', 'a virtual one'),
    device('4', 'USB microphone', 'usb'),
    device('1', 'Headset (renamed)', 'headset'),
    device('5', 'Speakers', 'usb', 'audiooutput'),
  ])
  // Id 1 occurs twice: the Map keeps the first position but the last label. The filter for
  // "Virtual" is case-sensitive, so "a virtual one" stays.
  expect(list.map(({ deviceName }) => deviceName)).toEqual([
    'Headset (renamed)',
    'a virtual one',
    'USB microphone',
  ])
  // The default entry and device 4 share the group "usb".
  expect(standardId).toBe('4')
})

it('marks nothing without a choice of the system', () => {
  expect(listMicrophones([device('1', 'Headset')]).standardId).toBeUndefined()
  expect(listMicrophones([device('default', 'Default', 'gone'), device('1', 'Headset')])).toMatchObject({
    list: [{ deviceId: '1' }],
    standardId: undefined,
  })
})
