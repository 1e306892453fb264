/**
 * Keeps a presentation on the service. Each call changes the given records in place, stores the presentation and
 * tells the class. A failed call changes nothing and is not retried; neither does one whose `signal` has aborted.
 */
import { API } from '@/renderer/common/api'
import { callService, type CallFailure } from '@/renderer/common/call-service'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { SlideStatus } from '@/shared/constants'
import type { SlideContent, SlideOperation } from '@/shared/endpoints/presentations'
import { sameId, type Id } from '@/shared/records/id'
import type { Presentation, Slide } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { cloneFnJSON } from '@vueuse/core'

interface CallOptions {
  signal?: AbortSignal
}

/** Like `SlideOperation`, but an "add" carries the slides themselves, which then get their ids. */
export type SlideChange = Exclude<SlideOperation, { op: 'add' }> | { op: 'add'; prevId: Id; data: Slide[] }

/** Resolves to whether it succeeded. The caller then sets the lesson status `canStartLesson`. */
export async function createPresentation(
  presentation: Presentation,
  { signal, onFailure }: CallOptions & { onFailure?: (failure: CallFailure) => void } = {},
): Promise<boolean> {
  const { title = '', width = 0, height = 0, slides } = presentation
  const uploaded = slides.filter(slide => slide.status === SlideStatus.UPLOADED)
  const body = { title, width, height, version: '5.0' as const, slides: slides.map(contentOf) }
  const reply = await callService('POST', API.teacher.create_presentation, body, { signal })
  if (!reply.ok) {
    onFailure?.(reply)
    return failed('create', reply)
  }

  presentation.id = reply.data.id
  reply.data.slides.forEach((text, index) => assignId(slides[index], text.split(':')[0]))
  for (const slide of uploaded) slide.status = SlideStatus.UPDATEPRESENTATION
  await changeLesson({ presentation: presentation.id, si: 1, sid: slides[0]?.slideId })
  if (signal?.aborted) return false
  announce('presentationcreated', presentation, false)
  return true
}

/** Sends the slides that are `UPLOADED` and have an id, even if there is none. */
export async function updateSlides(
  presentation: Presentation,
  { signal, datacompleted = false }: CallOptions & { datacompleted?: boolean } = {},
): Promise<boolean> {
  if (!presentation.id) return false
  const slides = unsentSlides(presentation)
  const body = {
    presentationId: presentation.id,
    slides: slides.map(slide => ({ id: slide.id!, ...contentOf(slide) })),
  }
  const reply = await callService('POST', API.teacher.update_slides, body, { signal })
  if (!reply.ok) return failed('update', reply)

  for (const slide of slides) {
    slide.status = SlideStatus.UPDATEPRESENTATION
    if (slide.problem) {
      // A new record, so that watchers notice.
      slide.problem = { ...slide.problem, isPublished: false, isFinished: false, isLimit: false }
    }
  }
  announce('presentationupdated', presentation, datacompleted)
  return true
}

/** Slides whose picture is in the storage and not yet known to the service. */
export const unsentSlides = ({ slides }: Presentation): Slide[] =>
  slides.filter(slide => slide.id && slide.status === SlideStatus.UPLOADED)

/** `presentation.slides` is in its new order already. */
export async function changeSlides(
  presentation: Presentation,
  changes: SlideChange[],
  { signal }: CallOptions = {},
): Promise<boolean> {
  if (!presentation.id) return false
  const operations = changes.map(change =>
    change.op === 'add' ? { ...change, data: change.data.map(contentOf) } : change,
  )
  const reply = await callService(
    'POST',
    API.teacher.change_slides,
    { presentationId: presentation.id, operations },
    { signal },
  )
  if (!reply.ok) return failed('change', reply)

  changes.forEach((change, position) => {
    if (change.op !== 'add') return
    reply.data[position]?.data?.forEach((id, index) => {
      const slide = change.data[index]
      assignId(slide, id)
      if (slide) slide.status = SlideStatus.UPDATEPRESENTATION
    })
  })
  announce('presentationupdated', presentation, true)
  return true
}

/** The service's record. Returns undefined without an id or if the request fails. */
export async function fetchPresentation(
  id: Id | undefined,
  { signal }: CallOptions = {},
): Promise<Presentation | undefined> {
  if (!id) return undefined
  const reply = await callService('GET', API.teacher.get_presentation, { presentation_id: id }, { signal })
  if (!reply.ok) failed('fetch', reply)
  return reply.data ? { ...reply.data, id } : undefined
}

let requests = 0
/** The request whose reply is shown. */
let shown = 0

/**
 * Renews the record of the presentation being taught, unless another is taught by now or a later request has been
 * answered before. Resolves to whether the service has answered.
 */
export async function getPresentation(id: Id | undefined): Promise<boolean> {
  const request = ++requests
  const presentation = await fetchPresentation(id)
  const { state, dispatch } = useStore()
  if (!presentation) return false
  if (!sameId(state.presentation?.id, id) || request < shown) return true
  shown = request
  dispatch('setPresentation', presentation)
  return true
}

/** Each slide takes over the fields of the service's slide with the same id. */
export async function mergePresentation(
  presentation: Presentation,
  options: CallOptions = {},
): Promise<void> {
  const fetched = await fetchPresentation(presentation.id, options)
  if (!fetched) return
  for (const slide of presentation.slides) {
    Object.assign(
      slide,
      fetched.slides.find(({ id }) => sameId(id, slide.id)),
    )
  }
  store(presentation)
}

const contentOf = ({ key = '', problem, shapes }: Slide): SlideContent => ({
  cover: key,
  ...(problem && { problem }),
  ...(shapes?.length && { shapes }),
})

function assignId(slide: Slide | undefined, id: Id | undefined): void {
  if (!slide) return
  slide.id = slide.slideId = id
  if (slide.problem) slide.problem.problemId = id
}

/** A copy of the store's presentation that may be changed in place. */
export function copyOfPresentation(from = useStore().state.presentation): Presentation | undefined {
  return from ? (cloneFnJSON(from) as Presentation) : undefined
}

/** Stores a copy, so that watchers notice the changes that were made in place. */
const store = (presentation: Presentation) => useStore().dispatch('setPresentation', { ...presentation })

/** Makes a new presentation the store's, or renews it there, and tells the class. */
export function announce(
  op: 'presentationcreated' | 'presentationupdated',
  presentation: Presentation,
  datacompleted: boolean,
): void {
  const { state, dispatch } = useStore()
  if (!state.lesson) return
  // Another presentation may have been opened while the service was changing this one.
  if (op === 'presentationcreated' || sameId(state.presentation?.id, presentation.id)) store(presentation)
  dispatch('setSocketMsg', {
    op,
    presentation: presentation.id!,
    lessonid: state.lesson.lessonId,
    datacompleted,
    clone: false,
  })
}

function failed(call: string, { message }: Error): false {
  console.error(`[presentation] ${call} failed:`, message)
  return false
}
