/*
 * Checks that the path's extension replaces only the one at the name's end, so '.final' stays, and
 * that '.pptx' is added if the path has none.
 */
import { expect, it } from 'vitest'
import { displayName } from './display-name'

it.for([
  { name: 'Week 3.final.pptx', path: '/a/Week 3.final.ppt', shown: 'Week 3.final.ppt' },
  { name: '1.1 集合', path: '/a/1.1 集合.pptx', shown: '1.1 集合.pptx' },
  { name: 'Week 3', path: '/a/Week 3', shown: 'Week 3.pptx' },
  { name: 'C:\\课件\\第七讲.pptx', path: 'C:\\课件\\第七讲.pptx', isWindows: true, shown: '第七讲.pptx' },
])('$name is shown as $shown', ({ shown, isWindows = false, ...file }) => {
  expect(displayName(file, isWindows)).toBe(shown)
})
