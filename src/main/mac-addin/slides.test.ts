/*
 * Plays the add-in's part against the real store and slide list: the tests send its messages to
 * `slideMessages` and check which macros are asked in return, and in what order. PowerPoint and
 * the picture storage are mocked, and fake timers drive every delay. The tests share the `asked`
 * list and the global `lumo`, so both are set up or emptied around each test.
 */
import { createMasterStore } from '@/store/master'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { createLumo, lumo, type Lumo } from '../lumo'
import { openLink } from './link'
import { shownPresentation, slideMessages, takePictures } from './slides'

/**
 * Hoisted because `vi.mock` factories move above the imports and could not reach an ordinary
 * constant.
 */
const asked = vi.hoisted((): string[] => [])
vi.mock('./power-point-script', () => ({
  runMacro: async (name: string, [number]: number[] = []) =>
    void asked.push(number ? `${name} ${number}` : name),
  powerPointScript: {
    getActivePresentation: async () => '/a.pptx',
    getPresentations: async () => ['/a.pptx'],
  },
}))
vi.mock('./image-uploader', () => ({
  storePicture: async (path: string) => ({ key: `key of ${path}`, qiniuDomain: 'https://storage/' }),
}))
// `ask` sleeps with the promise version of `setTimeout`. Going through the global one, looked up
// at each call, puts those sleeps under the fake clock.
vi.mock('node:timers/promises', async original => ({
  ...(await original<object>()),
  setTimeout: (milliseconds: number) => new Promise(done => setTimeout(done, milliseconds)),
}))

const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
/** What the add-in has been asked since the last call. */
const questions = () => asked.splice(0)
const begin = (...ids: number[]) => {
  const slides = ids.map(pptSlideId => ({ pptSlideId }))
  const presentation = JSON.stringify({ title: 'a', width: 960, height: 540, slides })
  slideMessages.showpresasync({ op: 'showpresasync', presentation })
  // No time passes, but timers of 0 ms fire and promises settle, so the first question has been
  // asked on return.
  return pass(0)
}
const picture = (slideindex: number, coverlocalpath = `/${slideindex}.png`) => {
  void slideMessages.updateslide({ op: 'updateslide', slideindex, coverlocalpath })
  return pass(0)
}
const keys = () => lumo.store.state.addin.slides!.map(({ pptSlideId, key }) => `${pptSlideId} ${key}`)

beforeEach(() => {
  vi.useFakeTimers()
  createLumo({ from: undefined, store: createMasterStore(), main: {} as Lumo['main'], addinQueue: [] })
  lumo.isReady = true
  // Without a lesson `isOver` is true, and nothing would be asked or reported.
  lumo.store.dispatch('setLesson', { lessonId: 1400 })
  openLink()
  return () => {
    takePictures()
    questions()
    vi.useRealTimers()
  }
})

it('has each slide exported once, the shown one first, and asks again if there is no answer', async () => {
  await begin(1, 2, 3)
  expect(questions()).toEqual(['UpdateSlide 1'])
  // Slide 3 replaces slide 1 as the open question, so the late picture of slide 1 is stored but
  // triggers no further question.
  slideMessages.slidenav({ op: 'slidenav', to: 3 })
  await pass(0)
  await picture(1)
  expect(questions()).toEqual(['UpdateSlide 3'])
  await picture(3)
  expect(questions()).toEqual(['UpdateSlide 2'])
  await pass(30_001)
  expect(questions()).toEqual(['UpdateSlide 2'])
  await picture(2)
  expect(keys()).toEqual(['1 key of /1.png', '2 key of /2.png', '3 key of /3.png'])
  await pass(60_000)
  expect(questions()).toEqual([])
})

it('takes no picture while an edit may have moved the slides', async () => {
  await begin(1, 2)
  slideMessages.prestotal({ op: 'prestotal', total: 3 })
  slideMessages.startupdatechanges()
  // Dropped, because the open question is already `CheckDeletedSlides` and position 1 may now be
  // another slide.
  await picture(1)
  await pass(1000)
  shownPresentation()!.checkSlides()
  await pass(0)
  expect(questions()).toEqual(['UpdateSlide 1', 'CheckDeletedSlides', 'CheckSlideChange 1'])
  for (const [si, pptSlideId, type] of [
    [1, 3, 'add'],
    [2, 1, ''],
    [3, 2, ''],
  ] as const) {
    slideMessages.slidechange({ op: 'slidechange', type, slide: { pptSlideId }, si })
    await pass(0)
  }
  // The added slide has no `id` yet, so the question about the order waits 1000 ms.
  await pass(1000)
  slideMessages.currpresslides({ op: 'currpresslides', slides: [3, 1, 2] })
  await pass(0)
  expect(questions()).toEqual([
    'CheckSlideChange 2',
    'CheckSlideChange 3',
    'GetCurrPresSlides',
    'UpdateSlide 1',
  ])
  // Empty keys show that the early picture was given to no slide.
  expect(keys()).toEqual(['3 ', '1 ', '2 '])
})

it('finds the end of the slides if their number was that of another presentation', async () => {
  await begin(1, 2)
  slideMessages.prestotal({ op: 'prestotal', total: 3 })
  shownPresentation()!.checkSlides()
  await pass(0)
  for (const si of [1, 2]) {
    slideMessages.slidechange({ op: 'slidechange', slide: { pptSlideId: si }, si })
    await pass(0)
  }
  questions()
  // Slide 3 of 3 does not exist and gets no answer, so the timeout moves on to the order instead
  // of repeating the question.
  await pass(30_001)
  expect(questions()).toEqual(['GetCurrPresSlides'])
  slideMessages.currpresslides({ op: 'currpresslides', slides: [1, 2] })
  await pass(0)
  expect(questions()).toEqual(['UpdateSlide 1'])
})

it('has the class get the slide that the teacher turns to while many others are still being stored', async () => {
  const reports: string[] = []
  onTestFinished(
    lumo.store.subscribe(({ type, payload }) => {
      if (type === 'setMacAddinMsg') reports.push((payload as { op: string }).op)
    }),
  )
  await begin(...Array.from({ length: 20 }, (_, n) => n + 1))
  for (const slide of [1, 2, 3, 4, 5]) {
    await pass(2000)
    await picture(slide)
  }
  expect(reports.splice(0)).toEqual(['presentationcreated'])
  slideMessages.slidenav({ op: 'slidenav', to: 20 })
  await pass(1000)
  await picture(20)
  await pass(1000)
  await picture(6)
  // The turn to slide 20 set its own 3000 ms timer, which has just run out. The one that each
  // stored picture restarts still has about 2000 ms left, so a single update is reported.
  await pass(1001)
  expect(reports).toEqual(['slidenav', 'presentationupdated'])
})
