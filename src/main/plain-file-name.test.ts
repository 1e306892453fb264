import { expect, it } from 'vitest'
import { plainFileName } from './plain-file-name'

it.each([
  ['第七讲 简谐运动', '第七讲 简谐运动'],
  ['../../etc/passwd', '.._.._etc_passwd'],
  ['C:\\a|b?', 'C__a_b_'],
  ['nul', '_nul'],
  ['..', '_'],
  ['长'.repeat(300), '长'.repeat(80)],
])('%s', (text, expected) => expect(plainFileName(text)).toBe(expected))
