import { bridge } from '@/renderer/common/bridge'
import { sleep } from '@/renderer/common/common-utils'
import { dispatchShared } from '@/renderer/common/dispatch-shared'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { reportClickLog } from '@/renderer/features/lesson/report-click'
import { closeOwnViews } from '@/renderer/features/slides/presentation-source'
import { copyOfPresentation } from '@/renderer/features/slides/presentation-calls'
import { LessonAllStatus } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import type { Presentation } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { nextTick, onScopeDispose, shallowReactive, shallowRef, toRaw } from 'vue'
import { endshow } from '../../common/addin/messages'
import { fetchDeck, type LoadedDeck } from './deck-calls'
import { presentationOf } from './upload/deck-presentation'

const resumeDelay = 500

export interface OpenDeck {
  deck: LoadedDeck
  /** The upload changes it in place. It has no id until the service has created it. */
  presentation: Presentation
}

/** The decks that were opened since the view was, and the one being taught. */
export function useDecks() {
  const { state, dispatch } = useStore()
  const { showLoading, visibleLoading } = useLessonSession()
  const decks = shallowReactive<OpenDeck[]>([])
  const current = shallowRef<OpenDeck>()
  // The view opens with a deck in the store when it comes back after a free exercise.
  const presentation = state.collection ? copyOfPresentation() : undefined
  if (presentation)
    decks.push((current.value = { deck: toRaw(state.collection) as LoadedDeck, presentation }))
  /** Counts the teacher's choices. A newer one, or closing the view, overtakes a deck that is still loading. */
  let choices = 0
  onScopeDispose(() => {
    choices++
    visibleLoading.value = false
  })

  /** Resolves to false if the deck can't be loaded. What is being shown then stays. */
  async function openDeck(id: Id, title?: string): Promise<boolean> {
    const choice = ++choices
    const known = decks.find(({ deck }) => sameId(deck.id, id))
    if (known?.presentation.id) {
      if (known !== current.value) await handleSelectedCards(known, choice)
      return true
    }

    reportClickLog('选择课件库课件')
    showLoading(10_000)
    const deck = known?.deck ?? (await fetchDeck(id))
    if (choice !== choices) return true
    visibleLoading.value = false
    if (!deck) return false

    const opened = { deck, presentation: presentationOf(deck) }
    await endCurrentShow()
    if (choice !== choices) return true
    if (known) decks.splice(decks.indexOf(known), 1, opened)
    else decks.push(opened)
    show(opened, 0)
    await nextTick()
    dispatch('setLessonStatus', LessonAllStatus.waiting)
    await changeLesson({ collectionId: id, title: title ?? deck.Title })
    return true
  }

  async function endCurrentShow(): Promise<void> {
    endshow()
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
    await sleep(resumeDelay)
    if (choice !== choices) return
    const { id, slides } = opened.presentation
    const { si, sid } = state.lesson?.records?.[id!] ?? { si: 1, sid: slides[0]?.slideId }
    show(opened, si - 1)
    // The deck that was left may still have been waiting for its presentation.
    if (state.lessonStatus === LessonAllStatus.waiting)
      dispatch('setLessonStatus', LessonAllStatus.canStartLesson)
    const { id: collectionId, Title: title } = opened.deck
    await changeLesson({ collectionId, title, presentationId: id, presentation: id, si, sid })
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

  return { decks, current, openDeck }
}
