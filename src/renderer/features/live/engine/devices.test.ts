/*
 * Checks which changes are derived from two successive device lists, and in which order.
 */
import { MediaDeviceState as State } from '@/shared/live-engine'
import { expect, it } from 'vitest'
import { deviceChanges } from './devices'

const device = (kind: MediaDeviceKind, deviceId: string, groupId = deviceId) => ({
  kind,
  deviceId,
  groupId,
  label: deviceId,
})
/**
 * The "default" entry shares its group with the device it stands for, which is how the real one is
 * found.
 */
const builtIn = [device('audioinput', 'default', 'laptop'), device('audioinput', 'laptop')]
const withHeadset = [
  device('audioinput', 'default', 'headset'),
  device('audioinput', 'laptop'),
  device('audioinput', 'headset'),
]

it.each([
  [
    'a camera is plugged in',
    builtIn,
    [...builtIn, device('videoinput', 'usb')],
    [['usb', State.kMediaDeviceStatePlugged]],
  ],
  [
    'a headset becomes the default',
    builtIn,
    withHeadset,
    [
      ['headset', State.kMediaDeviceStatePlugged],
      ['headset', State.kMediaDeviceStateAudioDefaultInputDeviceChanged],
    ],
  ],
  [
    'it is pulled out again',
    withHeadset,
    builtIn,
    [
      ['headset', State.kMediaDeviceStateUnplugged],
      ['laptop', State.kMediaDeviceStateAudioDefaultInputDeviceChanged],
    ],
  ],
])('%s', (_name, before, after, expected) => {
  // Only id and state are compared. `toEqual` also checks the order, so a new default has to come
  // after the plugging or unplugging that caused it.
  expect(deviceChanges(before, after).map(([id, , , state]) => [id, state])).toEqual(expected)
})
