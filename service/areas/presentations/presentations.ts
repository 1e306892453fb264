import { deployment } from '@/shared/deployment'
import type { SlideContent, SlideOperation } from '@/shared/endpoints/presentations'
import { sameId, type Id } from '@/shared/records/id'
import { ServiceError } from '../../core/errors'
import { perLesson } from '../../core/state'
import type { World } from '../../core/world'
import type { Lesson } from '../lessons/lessons'

/** `cover` is an address, or empty. The `problemId` of its problem is the slide's id. */
export interface StoredSlide extends SlideContent {
  id: string
}

export interface StoredPresentation {
  id: string
  title: string
  width: number
  height: number
  slides: StoredSlide[]
}

/** The lesson's presentations by id, oldest first. */
export const presentationsOf = perLesson(() => new Map<string, StoredPresentation>())

export const invalid = (message: string) => new ServiceError(400, message)

export function presentationById(lesson: Lesson, id: Id): StoredPresentation {
  const presentation = presentationsOf(lesson).get(String(id))
  if (!presentation) throw invalid('课件不存在')
  return presentation
}

/** Looks for a slide, or a problem by its id, in all of the lesson's presentations. `si` counts from 1. */
export function findSlide(lesson: Lesson, id: Id) {
  for (const presentation of presentationsOf(lesson).values()) {
    const index = presentation.slides.findIndex(slide => sameId(slide.id, id))
    if (index >= 0) return { presentation, slide: presentation.slides[index]!, si: index + 1 }
  }
  return undefined
}

export function createPresentation(
  world: World,
  lesson: Lesson,
  { slides, ...fields }: Omit<StoredPresentation, 'id' | 'slides'> & { slides: SlideContent[] },
): StoredPresentation {
  if (slides.length === 0) throw invalid('课件没有页面')
  const id = String(world.newId())
  const presentation = { ...fields, id, slides: slides.map(slide => stored(world.newId(), slide)) }
  presentationsOf(lesson).set(id, presentation)
  return presentation
}

/** Replaces the content of these slides: of all of them or, if one is unknown, of none. */
export function updateSlides(presentation: StoredPresentation, updates: (SlideContent & { id: Id })[]): void {
  const slides = [...presentation.slides]
  for (const update of updates) slides[indexOf(slides, update.id)] = stored(update.id, update)
  presentation.slides = slides
}

/** Applies all operations or none. Returns one entry for each. */
export function changeSlides(world: World, presentation: StoredPresentation, operations: SlideOperation[]) {
  let slides = [...presentation.slides]
  const results = operations.map((operation): { prevId?: Id; data?: Id[] } => {
    if (!Array.isArray(operation.data)) throw invalid('参数错误')
    if (operation.op === 'add') {
      const { prevId } = operation
      const added = operation.data.map(slide => stored(world.newId(), slide))
      slides.splice(sameId(prevId, 0) ? 0 : indexOf(slides, prevId) + 1, 0, ...added)
      return { prevId, data: added.map(({ id }) => id) }
    }
    const named = new Set(operation.data.map(id => slides[indexOf(slides, id)]!))
    if (operation.op === 'delete') slides = slides.filter(slide => !named.has(slide))
    else if (operation.op === 'sequence' && named.size === slides.length) slides = [...named]
    else throw invalid('参数错误')
    return {}
  })
  presentation.slides = slides
  return results
}

function indexOf(slides: StoredSlide[], id: Id): number {
  const index = slides.findIndex(slide => sameId(slide.id, id))
  if (index < 0) throw invalid('幻灯片不存在')
  return index
}

function stored(slideId: Id, { cover, problem, shapes }: SlideContent): StoredSlide {
  const id = String(slideId)
  const slide: StoredSlide = { id, cover: addressOf(cover), shapes: shapes ?? [] }
  if (problem) {
    // How a problem runs is the client's own note.
    const { isPublished: _published, isFinished: _finished, isLimit: _limit, ...content } = problem
    slide.problem = { ...content, problemId: id }
  }
  return slide
}

/** Clients send a storage key, or a whole address such as the add-in's markers of a failed export. */
const addressOf = (cover = '') =>
  !cover || cover.includes('://') ? cover : deployment.objectStorage.public + cover
