/*
 * Feeds sample output of system programs to the parsers of registry values, ping replies and
 * process lists, and checks which of two stored server choices wins. The parsers take plain text,
 * and the one for processes is told whose layout to expect, so one machine can check them for
 * several systems.
 */
import { expect, it } from 'vitest'
import { chooseServer } from '../default-server'
import { readEchoes } from './network'
import { readProcesses } from './processes'
import { readListing } from './registry'

it('reads values as "reg query" prints them', () => {
  const listing =
    '\r\nHKEY_CURRENT_USER\\SOFTWARE\\Lumora\r\n' +
    '    ConfigIndex    REG_DWORD    0xffffffff\r\n' +
    '    ConfigIndexDateTime    REG_SZ    2024-11-05T08:30:00.000Z\r\n' +
    '    Empty    REG_SZ    \r\n\r\n'
  // The DWORD is read as unsigned, hence 4294967295 and not -1, and the line's carriage return
  // must not end up in a value.
  expect(readListing(listing)).toEqual({
    ConfigIndex: 4294967295,
    ConfigIndexDateTime: '2024-11-05T08:30:00.000Z',
    Empty: '',
  })
})

/**
 * The machine's choice is 4 by default and the user's is 5 in the cases below, so the result shows
 * whose choice won.
 */
const at = (ConfigIndexDateTime: string, ConfigIndex = 4) => ({ ConfigIndexDateTime, ConfigIndex })
it.each([
  ['the later choice counts', at('2024-01-01'), at('2024-06-01', 5), 5],
  ['the machine was set up later', at('2024-07-01'), at('2024-06-01', 5), 4],
  ['at the same time it is the user’s', at('2024-06-01'), at('2024-06-01', 5), 5],
  ['a time that means nothing is no later time', at('soon'), at('2024-06-01', 5), 5],
  ['a choice without a time gives way to the machine’s', { ConfigIndex: 4 }, at('2024-06-01', 5), 4],
  ['only the user has one', {}, { ConfigIndex: 6 }, 6],
  ['nobody has one', {}, {}, -1],
  ['a cleared choice', {}, { ConfigIndex: 4294967295 }, -1],
])('default server: %s', (_case, machine, user, expected) => {
  expect(chooseServer(machine, user)).toBe(expected)
})

// "time<1ms" counts as 1. The Chinese summary line also contains "= 7ms", but has no TTL and so
// adds no second time.
it.each([
  [
    'Reply from 10.0.0.1: bytes=32 time=12ms TTL=54\r\nReply from 10.0.0.1: bytes=32 time<1ms TTL=54',
    [12, 1],
  ],
  ['来自 10.0.0.1 的回复: 字节=32 时间=7ms TTL=54\r\n    最短 = 7ms，最长 = 7ms，平均 = 7ms', [7]],
  ['64 bytes from 10.0.0.1: icmp_seq=0 ttl=54 time=12.345 ms', [12.345]],
  ['Reply from 10.0.0.9: Destination host unreachable.\r\n    Packets: Sent = 1, Received = 1', []],
])('reads the times of echoes: %s', (output, times) => {
  expect(readEchoes(output)).toEqual(times)
})

it.each([
  [
    'Windows',
    '\r\nImage Name     PID Session Name\r\n========= ======== ===\r\nWeMeetApp.exe  712 Console  1  9,120 K\r\n',
    { pname: 'WeMeetApp.exe', pid: '712' },
  ],
  [
    'macOS',
    'USER  PID %CPU %MEM VSZ RSS TT STAT STARTED TIME COMMAND\n' +
      'mia  811 0.0 0.1 4 5 ?? S 9:30AM 0:01.02 /Applications/TencentMeeting.app/Contents/x -a\n',
    { pname: '/Applications/TencentMeeting.app/Contents/x', pid: '811' },
  ],
])('finds names and numbers in the list of %s', (system, listing, expected) => {
  // The entry also carries its raw line, so only name and number are compared.
  expect(readProcesses(listing, system === 'Windows')).toEqual([expect.objectContaining(expected)])
})
