import type { DirectorSlide } from '@/shared/records/director'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { cloneFnJSON, createEventHook } from '@vueuse/core'
import { onScopeDispose, readonly, ref } from 'vue'

/** Enough to find a slide again later: its id, or its position while it has none. */
export type SlideRef = Pick<DirectorSlide, 'id' | 'index'>

/** Mutations that edit the list in place, and that components may dispatch themselves. */
const edits: string[] = ['director/updateShape', 'director/deleteShape', 'director/updateSlideTitle']

const isEqual = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/**
 * The slides being edited. Storing a list is relayed through the main process, and the copy that comes back lacks
 * whatever was edited meanwhile. So every change is applied here at once, and the echo is replaced by the held list.
 */
export function useWorkingSlides() {
  const { state, dispatch, subscribe } = useStore()
  let held: DirectorSlide[] = []
  /** After the editor is left, the store may hold another scheme. */
  let isOpen = true
  /** The ids that the service gave to slides that it had deleted, by their old ones. */
  const newIds = new Map<string, Id>()
  const visit = ref(0)

  const flushing = createEventHook<void>()
  const edited = createEventHook<void>()
  const slideChanged = createEventHook<DirectorSlide>()

  const unsubscribe = subscribe(({ type }) => {
    if (type === 'director/setSlides') dispatch('director/applySlides', held)
    else if (edits.includes(type)) void edited.trigger()
  })
  onScopeDispose(() => {
    isOpen = false
    unsubscribe()
  })

  function isSameSlide(one: SlideRef, other: SlideRef): boolean {
    if (one.id == null || other.id == null) return one.index === other.index
    return sameId(one.id, other.id) || sameId(newIds.get(String(one.id)), other.id)
  }

  /** -1 if the slide is gone. */
  const positionOf = (slide: SlideRef) => held.findIndex(other => isSameSlide(slide, other))
  const current = (): DirectorSlide | undefined => held[state.director.slideIndex]

  /** Makes the texts store what was typed and not yet reported. */
  const flush = () => void flushing.trigger()

  function store(slides: DirectorSlide[], position: number): void {
    held = slides.map((slide, at) => (slide.index === at + 1 ? slide : { ...slide, index: at + 1 }))
    if (!isOpen) return
    dispatch('director/setSlideIndex', Math.max(0, Math.min(position, held.length - 1)))
    dispatch('director/applySlides', held)
    dispatch('director/setSlides', held)
  }

  function reportSlideChange(left: DirectorSlide | undefined): void {
    const shown = current()
    if (!isOpen || !left || (shown && isSameSlide(left, shown))) return
    visit.value++
    void slideChanged.trigger(left)
  }

  /** Replaces the list and renumbers it. A position past its end becomes the last one. */
  function setSlides(slides: DirectorSlide[], position = state.director.slideIndex): void {
    const left = current()
    store(slides, position)
    void edited.trigger()
    reportSlideChange(left)
  }

  /** Lets `change` alter a copy of the list. Returns whether it changed anything. */
  function editSlides(change: (slides: DirectorSlide[]) => unknown, position?: number): boolean {
    flush()
    const drafts = cloneFnJSON(held)
    change(drafts)
    // Untouched slides keep their records, so that their thumbnails are not drawn again.
    const slides = drafts.map((draft, at) => (isEqual(draft, held[at]) ? held[at]! : draft))
    if (slides.length === held.length && slides.every((slide, at) => slide === held[at])) return false
    setSlides(slides, position)
    return true
  }

  /** Lets `change` alter a copy of one slide, unless that has been deleted meanwhile. */
  function editSlide(slide: SlideRef, change: (slide: DirectorSlide) => unknown): boolean {
    const position = positionOf(slide)
    return position >= 0 && editSlides(slides => change(slides[position]!))
  }

  function selectSlide(position: number): void {
    if (!held[position]) return
    flush()
    const left = current()
    dispatch('director/setSlideIndex', position)
    reportSlideChange(left)
  }

  /** Gives the slides that the service does not know by their ids the ids that it has issued, in order. */
  function adoptIds(issued: Id[]): void {
    const free = issued.filter(id => !held.some(slide => sameId(slide.id, id)))
    const slides = held.map(slide => {
      const id = issued.some(known => sameId(known, slide.id)) ? undefined : free.shift()
      if (id === undefined) return slide
      if (slide.id != null) newIds.set(String(slide.id), id)
      return { ...slide, id }
    })
    store(slides, state.director.slideIndex)
  }

  return {
    list: () => held,
    /** Counts the moves to another slide. */
    visit: readonly(visit),
    /** Shows the first slide of a scheme that has just been loaded. This is not an edit. */
    load: (slides: DirectorSlide[]) => store(slides, 0),
    positionOf,
    setSlides,
    editSlides,
    editSlide,
    selectSlide,
    adoptIds,
    flush,
    // Each listens until its caller's scope ends.
    onFlush: flushing.on,
    onEdit: edited.on,
    /** Another slide has become the current one. The listener gets the one that was left. */
    onSlideChange: slideChanged.on,
  }
}

export type WorkingSlides = ReturnType<typeof useWorkingSlides>
