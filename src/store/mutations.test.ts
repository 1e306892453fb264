/*
 * Checks the main store's mutations through its public `dispatch`, mostly as a table of cases. A
 * case dispatches a sequence to a new store, and the state left at the end is compared with the
 * part that the case names. Steps inside a case depend on their order, since many of them check
 * what an earlier step leaves behind. Separate tests cover name clashes and unknown names, and a
 * last function is there for the type checker alone.
 */
import { expect, it } from 'vitest'
import { combine } from './combine'
import { createMasterStore, type MasterStore, type State } from './master'

/**
 * The id is used as given, so `member(12)` and `member('12')` differ in type and a comparison can
 * tell which of them was stored.
 */
const member = (id: number | string) => ({
  ...{ id, uid: id, name: 'Mia', joined: false, video: false, audio: false, active: false },
})
/**
 * `as const` keeps the type `'text'` instead of widening it to string, which the shape's type
 * would refuse.
 */
const shape = (id: string, left = 0) => ({
  ...{ id, type: 'text' as const, left, top: 0, width: 10, height: 10 },
})
const slide = (index: number, ...shapes: ReturnType<typeof shape>[]) => ({ index, title: `${index}`, shapes })
/**
 * Matches a slide that carries no question. `expect.anything()` does not match null or undefined,
 * so a `problem` with such a value counts as none.
 */
const without: unknown = expect.not.objectContaining({ problem: expect.anything() })
const deck = { id: 7, Width: 960, Height: 540, Slides: [] }
const openFiles = { currPath: 'a.pptx', list: [{ name: 'a', path: 'a.pptx', openTime: 1 }] }

interface Case {
  name: string
  /**
   * Most cases need only `dispatch`. The state is passed as well for a case that has to write to
   * it directly.
   */
  run: (dispatch: MasterStore['dispatch'], state: State) => void
  /**
   * Only the part of the state that matters to the case; other properties are ignored when
   * comparing.
   */
  expected: object
}

const cases: Case[] = [
  {
    name: 'addMember knows a member by id, as number or text',
    // The text '12' must neither add a third member nor replace the first, so the number 12 stays
    // in the list.
    run: dispatch => [12, '12', 13].forEach(id => dispatch('addMember', member(id))),
    expected: { members: [member(12), member(13)] },
  },
  {
    name: 'setEmoji keeps one count for each slide and emoji, in its place, and shows the emoji again',
    // The third count comes with the slide id as text and still has to find the first entry: its
    // count goes from 1 to 2 and it stays ahead of emoji 5. Hiding the emoji just before proves
    // that this last dispatch shows it again.
    run(dispatch) {
      dispatch('setEmoji', { slideid: 3, emoji: 0, count: 1 })
      dispatch('setEmoji', { slideid: 3, emoji: 5, count: 1 })
      dispatch('setVisibleEmoji', false)
      dispatch('setEmoji', { slideid: '3', emoji: 0, count: 2 })
    },
    expected: { emojis: [{ emoji: 0, count: 2 }, { emoji: 5 }], emoji: { count: 2 }, visibleEmoji: true },
  },
  {
    name: 'setLesson takes the id from lessonid',
    // The plain `id` is given another value, 1, so that the expected 42 can't have come from it.
    run: dispatch => dispatch('setLesson', { lessonId: 42, lessonid: 42, id: 1 }),
    expected: { lesson: { id: 42 } },
  },
  {
    name: 'a lesson that was left goes on with its presentations, also after another lesson',
    // Lesson 2 uses the same deck key 7 with presentation 'c', which must not leak into lesson 1.
    // On the return the id is text, and record b is given anew: its 5 wins over the remembered 2,
    // while record a comes back with 3.
    run(dispatch) {
      dispatch('setLesson', { lessonId: 1, decks: { 7: { presentation: 'a', slideIds: { 256: 's1' } } } })
      dispatch('changeLesson', { records: { a: { si: 3, sid: 's3' }, b: { si: 2, sid: 's2' } } })
      dispatch('reset')
      dispatch('setLesson', { lessonId: 2, decks: { 7: { presentation: 'c', slideIds: {} } } })
      dispatch('reset')
      dispatch('setLesson', { lessonId: '1', records: { b: { si: 5, sid: 's5' } } })
    },
    expected: { lesson: { decks: { 7: { presentation: 'a' } }, records: { a: { si: 3 }, b: { si: 5 } } } },
  },
  {
    name: 'the first presentation made for a deck stays its presentation',
    // The deck is set a second time after both presentations exist, so the map must still say
    // 'first' although 'second' is the later one.
    run(dispatch) {
      dispatch('setLesson', { lessonId: 1 })
      dispatch('setCollection', deck)
      dispatch('setPresentation', { id: 'first', slides: [] })
      dispatch('setPresentation', { id: 'second', slides: [] })
      dispatch('setCollection', deck)
    },
    expected: {
      lesson: { collectionId: 7 },
      lessonCollectionMap: { 7: 'first' },
      presentationMap: { first: {}, second: {} },
    },
  },
  {
    name: 'a sent question whose slide is deleted stays beside its place, and is the same question after more edits',
    // Question 2 is finished and question 4 is not unlocked, which leaves 3 as the one still open.
    // It stood at index 2, where slide 5 is after the deletion. The two slides then inserted in
    // front move slide 5 to index 4, and the question has to move with it.
    run(dispatch) {
      const question = (id: number) => ({ id, problem: { isFinished: id === 2 } })
      const show = (...slides: object[]) => dispatch('setPresentation', { id: 'a', slides })
      dispatch('setUnlockproblem', ['2', '3'])
      show({ id: 1 }, question(2), question(3), question(4), { id: 5 })
      show({ id: 1 }, question(4), { id: 5 })
      show({ id: 6 }, { id: 7 }, { id: 1 }, question(4), { id: 5 })
    },
    expected: {
      presentation: {
        slides: [{ id: 6 }, { id: 7 }, { id: 1 }, { id: 4 }, { id: 5, problem: { problemId: 3 } }],
      },
    },
  },
  {
    name: 'it does so if the slide was deleted while the client was closed, unless it was collected',
    // All three questions are unlocked, but 3 has been collected and 4 belongs to presentation
    // 'b'. Question 2 was at index 1, so it lands on slide 6. The visit to lesson 5 and the empty
    // slide list in between must not use it up.
    run(dispatch) {
      const open = (id: number, presentation = 'a') => ({ id, presentation, index: 1, problem: {} })
      dispatch('setLesson', { lessonId: 1, openProblems: { 2: open(2), 3: open(3), 4: open(4, 'b') } })
      dispatch('changeLesson', { openProblems: { 3: null } })
      dispatch('reset')
      dispatch('setUnlockproblem', ['2', '3', '4'])
      const show = (...slides: object[]) => dispatch('setPresentation', { id: 'a', slides })
      dispatch('setLesson', { lessonId: 5 })
      show({ id: 1 }, { id: 6 })
      dispatch('reset')
      dispatch('setLesson', { lessonId: 1 })
      show()
      show({ id: 1 }, { id: 6 }, { id: 7 })
    },
    expected: { presentation: { slides: [without, { id: 6, problem: { problemId: 2 } }, without] } },
  },
  {
    name: 'it stays there while the slides have no ids',
    // Question 3 stood at index 2, which no longer exists with two slides, so it goes to the last
    // one. Showing the slides twice checks that it keeps this place when there is no id to
    // recognise a slide by.
    run(dispatch) {
      const show = (...slides: object[]) => dispatch('setPresentation', { id: 'a', slides })
      dispatch('setUnlockproblem', ['3'])
      show({ id: 1 }, { id: 2 }, { id: 3, problem: {} })
      show({ id: 1 }, { id: 2 })
      for (let n = 0; n < 2; n++) show({ id: '' }, { id: '' })
    },
    expected: { presentation: { slides: [{ id: '' }, { id: '', problem: { problemId: 3 } }] } },
  },
  {
    name: 'it goes once it has been collected and the teacher has turned on',
    // The order matters: slide 3, which has taken the deleted slide's place, is on show while the
    // question is collected. Only after the turn to slide 1 does the next presentation have to
    // come without it.
    run(dispatch) {
      dispatch('setUnlockproblem', ['2'])
      dispatch('setPresentation', { id: 'a', slides: [{ id: 1 }, { id: 2, problem: {} }, { id: 3 }] })
      dispatch('setPresentation', { id: 'a', slides: [{ id: 1 }, { id: 3 }] })
      dispatch('setSlide', { id: 3 })
      dispatch('setProblemFlags', { problemId: 2, isPublished: true, isFinished: true, isLimit: false })
      dispatch('setSlide', { id: 1 })
      dispatch('setPresentation', { id: 'a', slides: [{ id: 1 }, { id: 3 }] })
    },
    expected: {
      presentation: { slides: [{ id: 1 }, without] },
    },
  },
  {
    name: 'closing the deck forgets all decks',
    run(dispatch) {
      dispatch('setCollection', deck)
      dispatch('setCollection')
    },
    expected: { collection: null, collectionMap: {}, lessonCollectionMap: {} },
  },
  {
    name: 'resetAddin with a status keeps the open files',
    // A presentation is set first, so that the expected null shows it was cleared while the file
    // list stayed.
    run(dispatch) {
      dispatch('setAllPresentation', openFiles)
      dispatch('setPresentation', { id: 1, slides: [] })
      dispatch('resetAddin', 1)
    },
    expected: { addinStatus: 1, allPresentation: openFiles, presentation: null },
  },
  {
    name: 'resetAddin without one forgets them',
    run(dispatch) {
      dispatch('setAllPresentation', openFiles)
      dispatch('resetAddin')
    },
    expected: { addinStatus: 0, allPresentation: { currPath: '', list: [] } },
  },
  {
    name: 'no message for the add-in leaves the last one',
    run(dispatch) {
      dispatch('sendAddinMsg', { op: 'next', msgid: 1 })
      dispatch('sendAddinMsg', null)
    },
    expected: { addinReceiveMsg: { op: 'next', msgid: 1 } },
  },
  {
    name: 'reset clears the lesson and keeps the user and the settings',
    // The values are first moved away from their defaults, so that the expected ones can only come
    // from the reset.
    run(dispatch) {
      dispatch('setUser', { id: 1, name: 'Leo' })
      dispatch('setNormalSet', { lang: 'en' })
      dispatch('setLaster', { visible: true })
      dispatch('setLessonStatus', 3)
      dispatch('setMembers', [member(1)])
      dispatch('reset')
    },
    expected: {
      ...{ user: { name: 'Leo' }, normalSet: { lang: 'en' }, laster: { visible: false } },
      ...{ lessonStatus: 0, members: [], shareInfo: null, anonymous: false },
    },
  },
  {
    name: 'director/setSlides shows the slide at the current place, none just behind the last',
    // The index is set before there are any slides. With three slides it selects the third; with
    // two, the length 2 still reaches index 2, and the empty place there gives null.
    run(dispatch) {
      dispatch('director/setSlideIndex', 2)
      dispatch('director/setSlides', [slide(1), slide(2), slide(3)])
      dispatch('director/setSlides', [slide(1), slide(2)])
    },
    expected: { director: { currSlide: null } },
  },
  {
    name: 'director/setSlides leaves the current slide when there are too few',
    // One slide is fewer than index 2, so the mutation replaces the list but does not touch the
    // current slide, which remains the third of the old list.
    run(dispatch) {
      dispatch('director/setSlides', [slide(1), slide(2), slide(3)])
      dispatch('director/setSlideIndex', 2)
      dispatch('director/setSlides', [slide(1)])
    },
    expected: { director: { currSlide: { index: 3 } } },
  },
  {
    name: 'director/updateShape gives a current slide that can be changed by itself',
    run(dispatch, state) {
      dispatch('director/setSlides', [slide(1, shape('a'), shape('b'))])
      dispatch('director/updateShape', { id: 'b', props: { left: 5 } })
      // Writes past the mutations on purpose. The list must keep the 5 from `updateShape`, which
      // fails if the current slide shares its shapes with the list.
      state.director.currSlide!.shapes[1]!.left = 6
    },
    expected: { director: { slides: [slide(1, shape('a'), shape('b', 5))] } },
  },
  {
    name: 'device: a problem shown again finds its boards as they were, the other has its own',
    // Layout and active index apply to the problem set last. Problem 8 therefore starts with its
    // own [1, 1], and its active index 3 must not show up at problem 7.
    run(dispatch) {
      dispatch('device/setProblemId', 7)
      dispatch('device/setLayout', [2, 2])
      dispatch('device/setProblemId', 8)
      dispatch('device/setActiveIndex', 3)
      dispatch('device/setProblemId', 7)
    },
    expected: {
      device: { problemConfig: { 7: { layout: [2, 2], activeIndex: 0 }, 8: { layout: [1, 1] } } },
    },
  },
  {
    name: 'live/addResource: one background, each watermark once',
    // The second [5, 2] is skipped as a duplicate. [1, 4] removes background 1 and is appended,
    // which leaves 2, 3, 4 in that order.
    run(dispatch) {
      const picture = (level: number, id: number) => ({ level, id, source_type: 2 })
      for (const [level, id] of [
        [1, 1],
        [5, 2],
        [5, 3],
        [5, 2],
        [1, 4],
      ] as const) {
        dispatch('live/addResource', picture(level, id))
      }
    },
    expected: { live: { resources: [{ id: 2 }, { id: 3 }, { id: 4 }] } },
  },
]

for (const { name, run, expected } of cases) {
  it(name, () => {
    // Each case has its own store, so it must itself set up whatever it relies on.
    const { dispatch, state } = createMasterStore()
    run(dispatch, state)
    // Objects may have more properties than expected, but arrays must have the same length, so a
    // surplus member or slide fails the case.
    expect(state).toMatchObject(expected)
  })
}

it('throws for a name that two areas define', () => {
  // The call is wrapped in a function so that `expect` can catch the error. The two equal names
  // are not neighbours, so comparing only adjacent areas would not be enough.
  expect(() => combine({ setA: 1 }, { setB: 2 }, { setA: 3 })).toThrow('"setA" is defined twice')
})

it('ignores unknown mutation names', () => {
  const store = createMasterStore()
  const before = JSON.stringify(store.state)
  store.subscribe(({ type }) => expect.fail(`heard of ${type}`))
  // The typed functions refuse unknown names, so the cast is needed to try at run time what could
  // come from untyped callers.
  const { dispatch, commit } = store as unknown as Record<'dispatch' | 'commit', (type: string) => void>
  // Every plain object inherits `constructor`, so a lookup that doesn't check for own names would
  // find a function there, in the root as well as in a module.
  for (const type of ['setLanguage', 'constructor', 'director/constructor', 'nowhere/setSlides']) {
    dispatch(type)
    commit(type)
  }
  // Comparing the serialised state catches a change in any area without naming its fields.
  expect(JSON.stringify(store.state)).toBe(before)
})

/** Never called: it is the compiler that has to refuse each of these lines. */
export function refusedByTheCompiler({ dispatch, commit, subscribe }: MasterStore) {
  // @ts-expect-error no such mutation
  dispatch('setLanguage', 'en')
  // @ts-expect-error a module's mutation goes by its full name
  dispatch('setSlides', [])
  // @ts-expect-error not a language
  dispatch('setNormalSet', { lang: 'fr' })
  // @ts-expect-error not a setting
  dispatch('setNormalSet', { language: 'en' })
  // @ts-expect-error the payload is missing
  dispatch('setAuth')
  // @ts-expect-error the time is stamped when dispatching
  commit('setEmoji', { slideid: 1, emoji: 2, count: 3 })
  // Testing `type` narrows `payload` along with it. Were that link lost, the payload's type would
  // no longer depend on the mutation, and the expected error below might not arise.
  subscribe(({ type, payload }) => {
    if (type === 'setKeyCode') {
      // @ts-expect-error a key code is no record
      payload?.op()
    }
  })
}
