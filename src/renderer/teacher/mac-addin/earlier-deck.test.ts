/*
 * Runs findEarlierDeck against one fixed set of kept decks and compares the presentation it picks.
 * The rows cover the order of evidence: a shared picture outweighs the path, and the path decides
 * only when no picture matches.
 */
import { expect, it } from 'vitest'
import { findEarlierDeck } from './earlier-deck'

const slideIds = { 256: 's1' }
/**
 * The library deck has neither path nor pictures, so nothing may match it, not even an unsaved
 * file whose own path is undefined as well.
 */
const decks = {
  // Decks of the courseware library are kept there too.
  7: { presentation: 'library', slideIds },
  a: { presentation: 'a', slideIds, path: '/a.pptx', pictures: ['/1.png', '/2.png'] },
  b: { presentation: 'b', slideIds, path: '/b.pptx', pictures: ['/3.png'] },
  new: { presentation: 'new', slideIds, pictures: ['/4.png'] },
}

it.for([
  { name: 'a file that was renamed', path: '/c.pptx', pictures: ['/2.png'], found: 'a' },
  { name: 'a file that has taken the name of another', path: '/b.pptx', pictures: ['/2.png'], found: 'a' },
  { name: 'a file that was never saved', pictures: ['/4.png'], found: 'new' },
  {
    name: 'a file whose show only goes on',
    pictures: [],
    slides: [{ coverLocalPath: '/4.png' }],
    found: 'new',
  },
  { name: 'a file that PowerPoint has opened anew', path: '/b.pptx', found: 'b' },
  { name: 'another file', path: '/d.pptx', pictures: ['/5.png'] },
  { name: 'another file that was never saved' },
])('knows $name', ({ path, pictures, slides = [], found }) => {
  const pageSetup = { width: 960, height: 540, path, pictures }
  // Rows without `found` expect undefined, that is, no deck at all.
  expect(findEarlierDeck(decks, slides, pageSetup)?.presentation).toBe(found)
})
