/*
 * Replays add-in messages through `nextShows`, beginning with `noShows`, and checks which show the
 * class ends up following. The outcome is written as text: the presentation, its slide and the
 * left edge of its display, as in `b 1 at 1280`, or `waiting room`, or `nothing`.
 */
import type { Id } from '@/shared/records/id'
import { expect, it } from 'vitest'
import { followedShow, nextShows, noShows, type ShowMessage } from './shows'

/**
 * Without `left` the place is empty, but `begun` is still set, which is all that a waiting room
 * takes.
 */
const begin = (left?: number): ShowMessage => ({ op: 'beginslideshow', left })
/**
 * Entering names no display. The show takes its place from the `beginslideshow` before it, or
 * keeps the one it had.
 */
const enter = (presentation: Id): ShowMessage => ({
  ...{ op: 'showpresentation', lessonid: 1, presentation, title: `${presentation}` },
  ...{ slideindex: 1, slideid: 's1', step: -1, total: 0 },
})
/**
 * `im` is false for the late repeat of a slide.
 */
const turn = (presentation: Id, to: number, im = true): ShowMessage => ({
  ...{ op: 'slidenav', lessonid: 1, presentation, to, slideid: `s${to}`, step: -1, total: 0, im },
})
const end = (presentation: Id): ShowMessage => ({ op: 'showfinished', lessonid: 1, presentation })

/** Two on two displays. The second was entered last. */
const two = [begin(0), enter('a'), begin(1280), enter('b')]
/** What the lesson remembers of them after the page or the client has crashed. */
const remembered = Object.fromEntries(
  nextShows(
    two.reduce((shows, message) => nextShows(shows, message), noShows),
    turn('b', 3),
  ).entered.map(show => [show.presentation, show]),
)

// In `no late repeat`, `two` gives the order a, b, and turning a makes it b, a. The repeat for b
// has `im` false and b is not last, so the shows stay as they are. In the last case nothing is
// entered yet, so even a repeat brings b back from `remembered`; turning a then puts it last, at
// its remembered place 0.
it.for([
  { name: 'one that has begun has a waiting room', messages: [begin()], follows: 'waiting room' },
  { name: 'the one entered last', messages: two, follows: 'b 1 at 1280' },
  { name: 'the one turned last', messages: [...two, turn('a', 2)], follows: 'a 2 at 0' },
  { name: 'no late repeat', messages: [...two, turn('a', 2), turn('b', 3, false)], follows: 'a 2 at 0' },
  { name: 'the one below an ended one', messages: [...two, end('b')], follows: 'a 1 at 0' },
  { name: 'the one above an ended one', messages: [...two, end('a')], follows: 'b 1 at 1280' },
  { name: 'one announced again', messages: [...two, enter('a')], follows: 'a 1 at 0' },
  { name: 'none in the end', messages: [...two, end('a'), end('b')], follows: 'nothing' },
  { name: 'one begun anew', messages: [...two, end('b'), begin(0), enter('b')], follows: 'b 1 at 0' },
  {
    name: 'a waiting room over those that are turned and ended',
    messages: [...two, begin(), turn('a', 2), end('b')],
    follows: 'waiting room',
  },
  {
    name: 'the one turned below a waiting room that is closed',
    messages: [...two, begin(), turn('a', 2), end('c')],
    follows: 'a 2 at 0',
  },
  {
    name: 'the same if only begun ones have no name',
    messages: [...two, begin(), end(0)],
    follows: 'b 1 at 1280',
  },
  {
    name: 'the one entered while another was only begun',
    messages: [...two, end('c')],
    follows: 'b 1 at 1280',
  },
  {
    name: 'none if one from before a restart begins again, and ends in its waiting room',
    remembered,
    messages: [begin(), end('a')],
    follows: 'nothing',
  },
  { name: 'none if one without a name ends', messages: [...two, end(0)], follows: 'nothing' },
  {
    name: 'after a crash, none that may have ended',
    remembered,
    messages: [begin(0), enter('b'), end('b')],
    follows: 'nothing',
  },
  {
    name: 'after a crash, one that is turned',
    remembered,
    messages: [turn('b', 4, false), turn('a', 2)],
    follows: 'a 2 at 0',
  },
])('follows $name', ({ messages, remembered, follows }) => {
  const shows = messages.reduce((before, message) => nextShows(before, message, remembered), noShows)
  const show = followedShow(shows)
  const shown = show ? `${show.presentation} ${show.slideindex} at ${show.place.left}` : 'nothing'
  // `followedShow` returns undefined for a waiting room too, so `begun` is checked first to tell
  // it from `nothing`.
  expect(shows.begun ? 'waiting room' : shown).toBe(follows)
})
