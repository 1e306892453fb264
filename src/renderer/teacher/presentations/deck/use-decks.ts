import { bridge } from '@/renderer/common/bridge'
import { sleep } from '@/renderer/common/common-utils'
import { dispatchShared } from '@/renderer/common/dispatch-shared'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { reportClickLog } from '@/renderer/features/lesson/report-click'
import { closeOwnViews, currentSource, wantToShow } from '@/renderer/features/slides/presentation-source'
import { resumePresentation } from '@/renderer/features/slides/resume-presentation'
import { lastPlaceIn } from '@/renderer/features/slides/shown-slide'
import { LessonAllStatus } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import type { Presentation } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { nextTick, onScopeDispose, shallowRef, watch } from 'vue'
import { leaveShows } from '../../common/addin/messages'
import { fetchDeck, type LoadedDeck } from './deck-calls'
import { presentationOf } from './upload/deck-presentation'

const loadingTime = 10_000
const resumeDelay = 500
const longestRefresh = 3000

/** Old decks get new slide ids with each reading. */
const contentOf = ({ Masters, Slides }: LoadedDeck) =>
  JSON.stringify([Masters, Slides], (key, value: unknown) => (key === 'SlideID' ? undefined : value))
const hasSameSlides = (one: LoadedDeck, other: LoadedDeck) => contentOf(one) === contentOf(other)

export interface OpenDeck {
  deck: LoadedDeck
  /** The upload changes it in place. It has no id until the service has created it. */
  presentation: Presentation
  /** The service has refused to create it. */
  isRefused?: boolean
}

/** The one of the lesson's decks that is being taught. */
export function useDecks(decks: OpenDeck[]) {
  const { state, dispatch } = useStore()
  const { showLoading, visibleLoading } = useLessonSession()
  const current = shallowRef<OpenDeck>()
  // One comes back after a free exercise, also while another is loading.
  watch(
    () => state.collection?.id,
    id => (current.value ??= decks.find(({ deck }) => sameId(deck.id, id))),
    { immediate: true },
  )
  /** Counts the teacher's choices. A newer one, or closing the view, overtakes a deck that is still loading. */
  let choices = 0
  onScopeDispose(() => {
    choices++
    visibleLoading.value = false
  })

  /** Changes with whatever the teacher shows or sends. */
  function stepOfLesson(): string {
    const { addinStatus, fullscreen, slideIndex, step, unlockproblem, freeExercise } = state
    return [addinStatus, fullscreen, slideIndex, step, unlockproblem.length, Boolean(freeExercise)].join()
  }

  /**
   * Resolves to false if the deck can't be loaded. What is being shown then stays. The library gives the `title`; the menu
   * of open decks doesn't, and switches at once. The open deck stays as it is: an edit of it would take the class to
   * another slide.
   */
  async function openDeck(id: Id, title?: string): Promise<boolean> {
    const choice = ++choices
    const signal = wantToShow()
    const known = decks.find(({ deck }) => sameId(deck.id, id))
    if (known && known === current.value && !known.isRefused) return true
    if (known?.presentation.id && current.value && !title) {
      await handleSelectedCards(known, choice)
      return true
    }

    reportClickLog('选择课件库课件')
    showLoading(loadingTime)
    const shownUntil = Date.now() + loadingTime
    const step = stepOfLesson()
    const opened = known ? await refresh(known) : await load(id)
    if (choice !== choices) return true
    const hasGoneOn = state.freeExercise ?? (stepOfLesson() !== step && currentSource())
    const isOvertaken = signal.aborted || (hasGoneOn && Date.now() > shownUntil)
    visibleLoading.value = false
    if (opened) decks.splice(known ? decks.indexOf(known) : decks.length, 1, opened)
    // The teacher has gone on to something else. Chosen again, the deck is there at once.
    if (isOvertaken) {
      closeIfEmpty()
      return true
    }
    if (!opened) return false
    if (opened.presentation.id) {
      await handleSelectedCards(opened, choice)
      return true
    }
    await endCurrentShow()
    if (choice !== choices) return true
    show(opened, 0)
    await nextTick()
    dispatch('setLessonStatus', LessonAllStatus.waiting)
    await changeLesson({ collectionId: id, title: title ?? opened.deck.Title })
    return true
  }

  async function load(id: Id): Promise<OpenDeck | undefined> {
    const deck = await fetchDeck(id)
    return deck && resume(deck)
  }

  /** It may have been edited in the library since. On a poor line it is shown as it was. */
  async function refresh(known: OpenDeck): Promise<OpenDeck> {
    if (!known.presentation.id) return { deck: known.deck, presentation: presentationOf(known.deck) }
    const deck = await Promise.race([fetchDeck(known.deck.id), sleep(longestRefresh)])
    return (deck && !hasSameSlides(deck, known.deck) && (await resume(deck))) || known
  }

  async function resume(deck: LoadedDeck): Promise<OpenDeck | undefined> {
    const presentation = presentationOf(deck)
    const earlier = state.lesson?.decks?.[deck.id]
    const ownIds = deck.Slides.map(({ SlideID }) => SlideID)
    const isReady = !earlier || (await resumePresentation(presentation, ownIds, earlier))
    return isReady ? { deck, presentation } : undefined
  }

  watch(
    () => state.presentation?.id,
    id => {
      const { deck, presentation } = current.value ?? {}
      if (!deck || !presentation || !id || !sameId(presentation.id, id)) return
      const slideIds = Object.fromEntries(
        presentation.slides.map((slide, n) => [deck.Slides[n]!.SlideID, slide.id]),
      )
      void changeLesson({ decks: { ...state.lesson?.decks, [deck.id]: { presentation: id, slideIds } } })
    },
  )

  function closeIfEmpty(): void {
    if (current.value) return
    dispatch('setVisibleCollection', false)
    if (!state.pdfURL && !state.visibleWPS && !state.freeExercise) dispatch('setVisibleLesson', false)
  }

  async function endCurrentShow(): Promise<void> {
    leaveShows()
    if (state.fullscreen) {
      await bridge.invoke('teacher-lesson-exitscreen')
      await dispatchShared('setFullscreen', false)
    }
    closeOwnViews({ except: 'collection' })
    await nextTick()
  }

  /** Goes back to a deck, at the slide that was shown last. */
  async function handleSelectedCards(opened: OpenDeck, choice: number): Promise<void> {
    visibleLoading.value = false
    const replacesOther = !current.value
    if (replacesOther) await endCurrentShow()
    await sleep(resumeDelay)
    if (choice !== choices) return
    const { id, slides } = opened.presentation
    const index = lastPlaceIn(opened.presentation)
    show(opened, index)
    // The deck that was left may still have been waiting for its presentation.
    if (replacesOther || state.lessonStatus === LessonAllStatus.waiting)
      dispatch('setLessonStatus', LessonAllStatus.canStartLesson)
    const { id: collectionId, Title: title } = opened.deck
    await changeLesson({
      collectionId,
      title,
      presentationId: id,
      presentation: id,
      si: index + 1,
      sid: slides[index]?.slideId,
    })
  }

  /** All in one tick, or the class would be told of one deck's slide in another's presentation. */
  function show(opened: OpenDeck, index: number): void {
    current.value = opened
    dispatch('setCollection', opened.deck)
    dispatch('setPresentation', opened.presentation.id ? { ...opened.presentation } : null)
    dispatch('setPresentationTag', [])
    dispatch('setSlideIndex', index)
    dispatch('setVisibleLesson', true)
  }

  return { current, openDeck, closeIfEmpty }
}
