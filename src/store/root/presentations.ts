import type { ExePresentation } from '@/shared/addin-messages'
import type { CollectionDeck } from '@/shared/records/collection'
import { sameId, type Id } from '@/shared/records/id'
import {
  problemIdOf,
  type OpenPresentations,
  type OpenPresentationsChange,
  type Presentation,
  type Slide,
} from '@/shared/records/presentation'
import { setters } from '../setters'
import type { LessonState } from './lesson'
import type { ProblemsState } from './problems'

export interface PresentationsState {
  /** The presentation being taught. */
  presentation: Presentation | null
  /** Those of this lesson, by presentation id. */
  presentationMap: Record<string, Presentation>
  allPresentation: OpenPresentations
  /** Copy of the presentation that the add-in last reported as shown or created. */
  exePresentation: ExePresentation | null
  /** The courseware library's deck being taught. */
  collection: CollectionDeck | null
  /** Decks opened in this lesson, by deck id. */
  collectionMap: Record<string, CollectionDeck>
  /** By deck id, the id of the presentation made from it; -1 until there is one. */
  lessonCollectionMap: Record<string, Id>
  visibleCollection: boolean
  /** With `resume` the document is the store's presentation already, and is not created again. */
  pdfURL: { url: string; name: string; time?: number; resume?: boolean } | null
  visibleWPS: boolean
  /** The exercise on paper that is in place of the slides. With `problemId` it goes on after a crash. */
  freeExercise: { problemId?: Id } | null
  slide: Slide | null
  /** Counted from 0. */
  slideIndex: number
  /** Build step of the current slide; -1 when it has none. */
  step: number
  /** The add-in's show is on the black page after its last slide. */
  isEnd: boolean
  /** How many students find a slide unclear, by slide index. */
  presentationTag: number[]
}

export const presentationsState = (): PresentationsState => ({
  presentation: null,
  presentationMap: {},
  allPresentation: { currPath: '', list: [] },
  exePresentation: null,
  collection: null,
  collectionMap: {},
  lessonCollectionMap: {},
  visibleCollection: false,
  pdfURL: null,
  visibleWPS: false,
  freeExercise: null,
  slide: null,
  slideIndex: 0,
  step: -1,
  isEnd: false,
  presentationTag: [],
})

type State = PresentationsState & Pick<LessonState, 'lesson'> & Pick<ProblemsState, 'unlockproblem'>

/**
 * The class goes on answering a question whose slide is deleted, also while the client is closed. The nearest slide
 * without one shows it from then on, so that it can be collected there.
 */
function keepOpenQuestions(
  now: Presentation,
  { presentationMap, lesson, unlockproblem }: State,
): Presentation {
  const { id, slides } = now
  const before = presentationMap[id!]?.slides.map((slide, index) => ({ ...slide, index })) ?? []
  const open = Object.values(lesson?.openProblems ?? {}).flatMap(slide => slide ?? [])
  let kept = slides
  for (const slide of [...before, ...open.filter(({ presentation }) => sameId(presentation, id))]) {
    const problemId = problemIdOf(slide)
    const isSent = problemId && unlockproblem.some(sent => sameId(sent, problemId))
    const wasOver = slide.problem?.isFinished && sameId(problemId, slide.id)
    if (!isSent || wasOver || kept.some(other => sameId(problemIdOf(other), problemId))) continue
    // On macOS the slides have no ids for a moment.
    const isOwn = (place: number) => slide.id && sameId(kept[place]!.id, slide.id)
    const distance = (place: number) => (isOwn(place) ? -1 : Math.abs(place - slide.index))
    const free = [...kept.keys()].filter(place => !kept[place]!.problem)
    const [nearest] = free.sort((one, other) => distance(one) - distance(other))
    if (nearest === undefined) continue
    const problem = { ...slide.problem!, problemId }
    kept = kept.map((other, place) => (place === nearest ? { ...other, problem } : other))
  }
  return kept === slides ? now : { ...now, slides: kept }
}

export const presentationsMutations = {
  ...setters<PresentationsState>()({
    setAllPresentation: 'allPresentation',
    setExePresentation: 'exePresentation',
    setCollectionMap: 'collectionMap',
    setVisibleCollection: 'visibleCollection',
    setPdfURL: 'pdfURL',
    setVisibleWPS: 'visibleWPS',
    setFreeExercise: 'freeExercise',
    setSlideIndex: 'slideIndex',
    setStep: 'step',
    setIsEnd: 'isEnd',
  }),
  /** A question whose own slide is deleted leaves with the slide that shows it, once it has been collected there. */
  setSlide(state: State, slide: Slide | null) {
    const left = state.presentation?.slides.find(({ id }) => id && sameId(id, state.slide?.id))
    const isKept = left?.problem && !sameId(problemIdOf(left), left.id)
    if (isKept && left.problem!.isFinished && !sameId(left.id, slide?.id)) delete left.problem
    state.slide = slide
  },
  /** Pages and the main process hear what is open at the same time, so a page tells only what has changed. */
  changeOpenPresentations(state: State, { currPath, opened, closed }: OpenPresentationsChange) {
    const before = state.allPresentation
    const list = before.list.filter(({ path }) => path !== closed)
    const known = list.findIndex(({ path }) => path === opened?.path)
    if (opened) list.splice(known < 0 ? list.length : known, 1, opened)
    state.allPresentation = {
      currPath: currPath ?? (before.currPath === closed ? '' : before.currPath),
      list,
    }
  },
  /** The first presentation created while a deck is taught is linked to that deck. */
  setPresentation(state: State, record?: Presentation | null) {
    const presentation = record?.id ? keepOpenQuestions(record, state) : record
    state.presentation = presentation ?? null
    if (!presentation?.id) return
    state.presentationMap[presentation.id] = presentation
    const deck = state.lesson?.collectionId
    if (deck && state.lessonCollectionMap[deck] === -1) state.lessonCollectionMap[deck] = presentation.id
  },
  /** Without a deck, clears all decks and their presentations. */
  setCollection(state: State, deck?: CollectionDeck | null) {
    state.collection = deck ?? null
    if (!deck?.id) {
      state.collectionMap = {}
      state.lessonCollectionMap = {}
      return
    }
    state.collectionMap[deck.id] = deck
    if (state.lesson) state.lesson.collectionId = deck.id
    state.lessonCollectionMap[deck.id] ||= -1
  },
  setPresentationTag(state: State, counts: number[]) {
    state.presentationTag = [...counts]
  },
}
