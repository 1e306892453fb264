import { dispatchShared } from '@/renderer/common/dispatch-shared'
import { useTimers } from '@/renderer/common/use-timers'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { findProblem } from '@/renderer/features/problems/current-problem'
import * as calls from '@/renderer/features/slides/presentation-calls'
import { resumePresentation } from '@/renderer/features/slides/resume-presentation'
import { ServiceSlides } from '@/renderer/features/slides/service-slides'
import { AddinStatusMap, LessonAllStatus, SlideStatus } from '@/shared/constants'
import type { AddinSlide, AddinState } from '@/shared/records/addin'
import { sameId, type Id } from '@/shared/records/id'
import type { Presentation, Slide } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { cloneFnJSON } from '@vueuse/core'
import { ref, watch } from 'vue'
import { useMacAddinMessages } from '../common/addin/use-addin-messages'
import { exportedPictures, findEarlierDeck } from './earlier-deck'
import { formatProblem, formatShapes } from './format-problem'

const recheckDelay = 10_000

/** A presentation that has been created on the service. */
interface Deck extends Pick<AddinSlide, 'deck'> {
  id: Id
  pageSetup: NonNullable<AddinState['pageSetup']>
  service: ServiceSlides
}

/**
 * Keeps the service's copy of the presentation equal to the one that shows in PowerPoint on macOS. The main process
 * maintains the store's `addin.slides`; this compares them with what the service has. The calls go out one after the
 * other, so that each knows the ids that the one before it has brought.
 */
export function useMacPresentation(onSlideKnown: () => void) {
  const { state, dispatch } = useStore()
  const { after } = useTimers()
  const decks: Deck[] = []
  let queue: Promise<unknown> = Promise.resolve()
  let cancelRecheck = () => {}
  /** The lesson has a presentation from PowerPoint. */
  const isMacAddinLesson = ref(false)

  const entries = (): AddinSlide[] => cloneFnJSON(state.addin.slides ?? []) as AddinSlide[]
  const shownDeck = () => state.addin.slides?.[0]?.deck
  /** Undefined while the service does not know the presentation that shows. */
  const currentDeck = () => decks.find(({ deck }) => deck === shownDeck())
  /** The same while the lesson's presentation is another. */
  const openDeck = () => {
    const deck = currentDeck()
    return deck && sameId(state.presentation?.id, deck.id) ? deck : undefined
  }

  function inTurn(name: string, job: () => unknown): void {
    queue = queue.then(job).catch(error => console.error(`${name}:`, error))
  }

  /** The record for the service and the lesson's pages, which keep their notes on a problem in it. */
  function toSlide({ problem, shapes, coverLocalPath: _, ...slide }: AddinSlide): Slide {
    const formatted = formatProblem(problem)
    const before = slide.id && findProblem(slide.id)
    const { isPublished, isFinished, isLimit, result } = before || {}
    const notes = { isPublished, isFinished, isLimit, result, problemId: slide.id || undefined }
    return {
      ...slide,
      shapes: formatShapes(shapes),
      ...(formatted && { problem: { ...formatted, ...cloneFnJSON(notes) } }),
    }
  }

  const record = (slides: Slide[], { id, pageSetup }: Partial<Deck> = {}): Presentation => {
    const { title, width, height } = pageSetup ?? state.addin.pageSetup!
    return { id, title, width: Number(width), height: Number(height), version: '5.0', slides }
  }

  function storePresentation(): void {
    const deck = currentDeck()
    if (deck) dispatch('setPresentation', record(entries().map(toSlide), deck))
  }
  watch(
    () => state.addin.slides,
    () => openDeck() && storePresentation(),
    { deep: true },
  )

  /** Passes on the ids that the service has given, and notes the pictures that it has got. */
  async function keepIds(slides: Slide[], sent: AddinSlide[]): Promise<void> {
    const ids = sent.map(({ deck, pptSlideId }, n) => {
      const { id } = slides[n]!
      return { deck, pptSlideId, id, slideId: id }
    })
    await dispatchShared('changeAddinSlides', ids)
    await keepSent(sent)
    onSlideKnown()
  }
  const keepSent = (sent: AddinSlide[]) =>
    dispatchShared(
      'setAddinSlidesSent',
      sent.flatMap(({ deck, pptSlideId, key }) => (key ? { deck, pptSlideId, key } : [])),
    )

  /** For its return after a restart. */
  async function keepForReturn(id: Id, slides: AddinSlide[], pageSetup: Deck['pageSetup']) {
    const slideIds = Object.fromEntries(slides.map(({ pptSlideId, id }) => [pptSlideId, id]))
    const pictures = exportedPictures(slides, pageSetup)
    const deck = { presentation: id, slideIds, path: pageSetup.path, pictures }
    const name = `file-${id}`
    const { [name]: _, ...others } = state.lesson?.decks ?? {}
    // Of two files that have had the same name, the later one is found first.
    await changeLesson({ decks: { [name]: deck, ...others } })
  }

  async function createPresentation(): Promise<void> {
    const sent = entries()
    const { pageSetup } = state.addin
    const deck = shownDeck()
    if (!pageSetup || !deck || currentDeck() || state.visibleLesson) return
    const presentation = record(sent.map(toSlide))
    // The reply would put these slides in the place of a document that has been opened meanwhile.
    const opening = new AbortController()
    const unwatch = watch(
      () => state.visibleLesson || shownDeck() !== deck,
      () => opening.abort(),
    )
    const earlier = findEarlierDeck(state.lesson?.decks, sent, pageSetup)
    const ownIds = sent.map(({ pptSlideId }) => pptSlideId)
    const isAnswered = !earlier || (await resumePresentation(presentation, ownIds, earlier))
    const isResumed = isAnswered && presentation.id !== undefined
    const isKnown = isResumed
      ? !opening.signal.aborted
      : isAnswered && (await calls.createPresentation(presentation, opening))
    unwatch()
    if (!isKnown) {
      // The class is waiting.
      after(recheckDelay / 2, () => inTurn('createPresentation', createPresentation))
      return
    }
    const service = new ServiceSlides(presentation.slides)
    // A copy that was saved from this file gets a presentation of its own once it shows.
    const copy = decks.findIndex(({ id }) => sameId(id, presentation.id))
    if (copy >= 0) decks.splice(copy, 1)
    decks.push({ deck, id: presentation.id!, pageSetup: { ...pageSetup }, service })
    isMacAddinLesson.value = true
    if (isResumed) {
      dispatch('setPresentation', presentation)
      await changeLesson({ presentation: presentation.id })
    }
    // The service still has the pictures from before the restart.
    await keepIds(presentation.slides, isResumed ? sent.map(slide => ({ ...slide, key: '' })) : sent)
    allowStart()
    await changePresForMac()
    // Also what was edited while the lesson was left.
    await updateSlidesForMac()
  }

  const getUpdateSlides = (slides: AddinSlide[]) =>
    slides.filter(({ status, id, update }) => status === SlideStatus.UPLOADED && id && !update)

  /** Registers the pictures that have been stored. */
  async function updatePresentation(): Promise<void> {
    const slides = entries()
    const { pageSetup } = state.addin
    const sent = getUpdateSlides(slides)
    const deck = openDeck()
    if (!deck || sent.length === 0 || state.addinStatus === AddinStatusMap.QUIT) return
    const isSent = (slide: AddinSlide) => sent.includes(slide)
    // Those that are not sent are left as they are.
    const all = slides.map(slide => ({
      ...toSlide(slide),
      status: isSent(slide) ? SlideStatus.UPLOADED : SlideStatus.INIT,
    }))
    if (await calls.updateSlides(record(all, deck))) {
      await keepSent(sent)
      await keepForReturn(deck.id, slides, pageSetup ?? deck.pageSetup)
    }
    checkHasUpdateSlides()
  }

  /** Repeats until every picture has arrived. */
  function checkHasUpdateSlides(): void {
    cancelRecheck()
    cancelRecheck = after(recheckDelay, () => {
      if (getUpdateSlides(entries()).length > 0) inTurn('updatePresentation', updatePresentation)
    })
  }

  /** Adds, deletes and moves the service's slides until they are those of PowerPoint. */
  async function changePresForMac(): Promise<void> {
    const sent = entries()
    const deck = openDeck()
    if (!deck) return
    // It may have been saved under another name.
    const { pageSetup } = state.addin
    const slides = sent.map(toSlide)
    const ok = await deck.service.follow(record(slides, deck))
    // They may have got their ids even if the order is not sent yet.
    const added = [...slides.keys()].filter(n => !sent[n]!.id && slides[n]!.id)
    if (added.length > 0) {
      await keepIds(
        added.map(n => slides[n]!),
        added.map(n => sent[n]!),
      )
    }
    if (!ok) return retry()
    const known = sent.map((slide, n) => ({ ...slide, id: slides[n]!.id }))
    await keepForReturn(deck.id, known, pageSetup ?? deck.pageSetup)
    if (openDeck() === deck) storePresentation()
    checkHasUpdateSlides()
  }
  const retry = () => void after(recheckDelay / 2, followChange)
  const followChange = () => inTurn('changePresForMac', changePresForMac)
  // It may have been edited while the lesson showed something else.
  watch(
    () => state.presentation?.id,
    () => openDeck() && followChange(),
  )

  /** Earlier, the question button would send one of the presentation before. */
  function allowStart(): void {
    if (state.lessonStatus === LessonAllStatus.waiting)
      dispatch('setLessonStatus', LessonAllStatus.canStartLesson)
  }

  /** The lesson may have the presentation already. Then it can be started at once, however long the calls before take. */
  async function switchPresentation(): Promise<void> {
    const deck = currentDeck()
    if (!deck) return
    storePresentation()
    allowStart()
    followChange()
    await changeLesson({ presentation: deck.id })
  }

  async function deleteSlidesForMac(ids: Id[] = []): Promise<void> {
    if (ids.length > 0) {
      await dispatchShared('removeAddinSlides', ids)
      followChange()
    }
    dispatch('sendMacAddinMsg', { op: 'startcheckslidechange', index: state.slideIndex })
  }

  async function updateSlidesForMac(): Promise<void> {
    const changed = entries().filter(({ update }) => update)
    const done = changed.map(({ deck, pptSlideId }) => ({ deck, pptSlideId, update: false }))
    await dispatchShared('changeAddinSlides', done)
    const shown = changed.findIndex(({ id }) => id && sameId(id, state.slide?.id))
    if (shown >= 0) dispatch('setSlide', toSlide(changed[shown]!))
    after(1000, () => inTurn('updatePresentation', updatePresentation))
  }

  useMacAddinMessages({
    presentationcreated: () => inTurn('createPresentation', createPresentation),
    presentationupdated: () =>
      // All pictures are there early, or the page was opened anew after the presentation was created.
      currentDeck()
        ? inTurn('updatePresentation', updatePresentation)
        : inTurn('createPresentation', createPresentation),
    switchpresentation: switchPresentation,
    delete: ({ slides }) => deleteSlidesForMac(slides),
    presadd: followChange,
    presupdate: updateSlidesForMac,
    currpresslides: followChange,
  })

  return { isMacAddinLesson, storePresentation, currentDeck }
}
