/*
 * Checks how the arguments of a first and of a second start are parsed. The first part runs a
 * table of launches through `readCommandLine`, with the platform passed in, so both branches are
 * tested on any computer.
 */
import { expect, it } from 'vitest'
import { readCommandLine, readSecondStart } from './command-line'

const newLesson = { op: 'newlesson', title: 'A', path: 'B' }
/**
 * On Windows `op=` items are ignored, and `xfrom=addin` shows that an item has to match as a
 * whole. On macOS `bad` splits into one part and `x=1=2` into three, so both are dropped;
 * `from=macAddin` adds the `helloexe` message.
 */
const launches = [
  { platform: 'win32', items: ['from=addin'], expected: { from: 'addin', addinQueue: [] } },
  { platform: 'win32', items: ['xfrom=addin', 'op=login'], expected: { from: undefined, addinQueue: [] } },
  {
    platform: 'darwin',
    items: ['from=macAddin', 'op=newlesson,title=A,path=B,bad,x=1=2'],
    expected: { from: 'macAddin', addinQueue: [{ op: 'helloexe' }, newLesson] },
  },
  {
    // A field of that name must not turn the message into another one.
    platform: 'darwin',
    items: ['op=newlesson,op=login,title=A,path=B'],
    expected: { from: undefined, addinQueue: [newLesson] },
  },
] as const
for (const { platform, items, expected } of launches) {
  it(`reads ${items.join(' ')} on ${platform}`, () => {
    expect(readCommandLine(['node', 'main.js', ...items], platform)).toEqual(expected)
  })
}

it('finds the link and the wish to end in the command line of a second start', () => {
  const link = 'lumora://join?env=0&code=ABCDE'
  // Of two links the first one wins.
  expect(readSecondStart(['client', link, 'lumora://other'])).toEqual({ deepLink: link, relaunch: false })
  expect(readSecondStart(['client', 'lmr://join']).deepLink).toBe('lmr://join')
  expect(readSecondStart(['client', '--relaunch=addin'])).toEqual({ deepLink: null, relaunch: true })
})
