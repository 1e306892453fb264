import { sleep } from '@/renderer/common/common-utils'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { reportClickLog } from '@/renderer/features/lesson/report-click'
import { resumePresentation } from '@/renderer/features/slides/resume-presentation'
import { lastPlaceIn } from '@/renderer/features/slides/shown-slide'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { LessonAllStatus } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import type { Presentation } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { computed, nextTick, ref, shallowReactive, watch } from 'vue'
import { dropWanted, takeProjector, wantToShow } from '../../common/projector'
import { useOpeningNote } from '../../common/use-opening-note'
import { fetchDeck, type LoadedDeck } from './deck-calls'
import { presentationOf } from './upload/deck-presentation'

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

/** The lesson's decks, which stay whatever is taught in between, and the one that is being taught. */
export function useDecks() {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  const untilReady = useOpeningNote()
  const decks = shallowReactive<OpenDeck[]>([])
  const current = computed(() => decks.find(({ deck }) => sameId(deck.id, state.collection?.id)))

  const visiblePicker = ref(false)

  function openPicker(): void {
    dispatch('setVisibleCollection', true)
    dispatch('setVisibleLesson', true)
    visiblePicker.value = true
  }

  function closePicker(): void {
    visiblePicker.value = false
    if (current.value) return
    dispatch('setVisibleCollection', false)
    if (!state.pdfURL && !state.visibleWPS && !state.freeExercise) dispatch('setVisibleLesson', false)
  }

  /**
   * The library gives the `title`; the menu of open decks doesn't, and switches at once. The open deck stays as it is: an
   * edit of it would take the class to another slide.
   */
  async function openDeck(id: Id, title?: string): Promise<void> {
    closePicker()
    const signal = wantToShow()
    const known = decks.find(({ deck }) => sameId(deck.id, id))
    if (known && known === current.value && !known.isRefused) return
    let opened = known
    if (!known?.presentation.id || title) {
      reportClickLog('选择课件库课件')
      opened = await untilReady(known ? refresh(known) : load(id), signal)
    }
    if (signal.aborted) return
    if (opened) {
      decks.splice(known ? decks.indexOf(known) : decks.length, 1, opened)
      return show(opened, signal, title)
    }
    dropWanted()
    openPicker()
    toast({ message: t('teacher.decknotloaded'), type: 'warning', duration: 5000 })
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

  /** One that the class has seen goes on where it was. */
  async function show({ deck, presentation }: OpenDeck, signal: AbortSignal, title = deck.Title) {
    const { id, slides } = presentation
    const index = id ? lastPlaceIn(presentation) : 0
    // All in one tick, or the class would be told of one deck's slide in another's presentation.
    function change(): void {
      dispatch('setCollection', deck)
      dispatch('setVisibleCollection', true)
      dispatch('setPresentation', id ? { ...presentation } : null)
      dispatch('setPresentationTag', [])
      dispatch('setSlideIndex', index)
    }
    // Between two of them the show goes on.
    const goesOn = id && current.value
    if (goesOn) change()
    else await takeProjector('collection', change, signal)
    // Its view follows the status.
    await nextTick()
    if (signal.aborted) return
    if (!goesOn || state.lessonStatus === LessonAllStatus.waiting)
      dispatch('setLessonStatus', id ? LessonAllStatus.canStartLesson : LessonAllStatus.waiting)
    const place = { presentationId: id, presentation: id, si: index + 1, sid: slides[index]?.slideId }
    await changeLesson({ collectionId: deck.id, title, ...(id && place) })
  }

  return { decks, current, visiblePicker, openPicker, closePicker, openDeck }
}
