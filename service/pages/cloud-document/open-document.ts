/*
 * Keeps the open presentation's slides and tells the client of them and of each later change.
 * Edits, parsing and uploads are all queued through `inTurn`, so one that waits for an upload
 * delays those behind it. The functions returned give back no promise: a caller sees an edit
 * through the reactive `slides`. Server ids learnt during requested uploads are kept for `rename`,
 * which chooses by them how to send the new picture.
 */
import type { UploadedSlide } from '@/shared/cloud-document'
import type { Id } from '@/shared/records/id'
import type { Slide } from '@/shared/records/presentation'
import { reactive } from 'vue'
import { newSlide, type CloudSlide } from './documents'
import { tellPresentation } from './messages'
import { parseSlide, size, slideSvg, uploadSlide } from './slide-content'

const parseBatch = 10
let queue = Promise.resolve()

/** Edits and uploads take turns, so that a message's positions are those of the document when it is sent. */
function inTurn(task: () => void | Promise<void>): void {
  // The `catch` keeps the chain usable: a failed task is logged and the next one still runs.
  queue = queue.then(task).catch(console.error)
}

/** Opens a presentation: tells the client of its slides, uploads their pictures and reports every edit. */
export function openDocument(title: string, content: CloudSlide[]) {
  const slides = reactive(content)
  /** The service's ids, as far as the client has named them. */
  const serverIds = new Map<string, Id>()
  const parsed = (slide: CloudSlide) => parseSlide(slide, slides.indexOf(slide))

  inTurn(() => {
    tellPresentation({ op: 'baseInfo', data: { title, ...size, total: slides.length, uploadSlides: [] } })
  })

  /** Starts once the presentation exists on the service. */
  const parse = () =>
    inTurn(() => {
      // With 36 slides the batches start at 0, 10, 20 and 30, and the last holds six. Only the
      // first goes out as `parsefirstslides`.
      for (let start = 0; start < slides.length; start += parseBatch) {
        const data = slides.slice(start, start + parseBatch).map(parsed)
        tellPresentation({ op: start === 0 ? 'parsefirstslides' : 'parseslides', data })
      }
    })

  const upload = (op: 'uploadfirstslides' | 'uploadslides', wanted: Slide[]) =>
    inTurn(async () => {
      // One failed upload rejects the whole batch, and then the client gets no message for it.
      // Slides that are no longer found give empty lists, which `flat` drops.
      const data = await Promise.all(wanted.map(uploadWanted))
      tellPresentation({ op, data: data.flat() })
    })

  async function uploadWanted({ id, index = 0, WPSSlideId }: Slide): Promise<UploadedSlide[]> {
    // A slide's own id finds it even after a move. The index is only the fallback and counts in
    // the present order.
    const slide = WPSSlideId ? slides.find(other => other.id === WPSSlideId) : slides[index]
    if (!slide) return []
    if (id) serverIds.set(slide.id, id)
    const key = await uploadSlide(slide)
    return [{ id, index: slides.indexOf(slide), cover: key, key }]
  }

  /** What nobody has asked for is not asked for again either. */
  async function uploadUntilStored(slide: CloudSlide): Promise<UploadedSlide[]> {
    for (;;) {
      try {
        return await uploadWanted({ WPSSlideId: slide.id })
      } catch {
        await new Promise(resolve => setTimeout(resolve, 3000))
      }
    }
  }

  function tellChange(Type: string, changed: CloudSlide, cover?: string): void {
    // The client gets the complete list in its new order. A removed slide is therefore absent here
    // and is named only in `operations`.
    const WPSSlides = slides.map(({ id }) => ({
      WPSSlideId: id,
      slideId: id,
      ...(id === changed.id && { cover }),
    }))
    tellPresentation({ op: 'changeslides', data: { operations: [{ Type, SlideId: changed.id }], WPSSlides } })
  }

  const insertAfter = (before: CloudSlide) =>
    inTurn(async () => {
      const slide = newSlide('新幻灯片', ['课堂补充'])
      // Uploaded before the list changes, so a failed upload leaves the document as it was.
      const cover = await uploadSlide(slide)
      slides.splice(slides.indexOf(before) + 1, 0, slide)
      tellChange('add', slide, cover)
    })

  const remove = (slide: CloudSlide) =>
    inTurn(() => {
      // The last slide stays, and a second removal queued for the same slide does nothing.
      if (slides.length === 1 || !slides.includes(slide)) return
      slides.splice(slides.indexOf(slide), 1)
      tellChange('remove', slide)
    })

  const move = (slide: CloudSlide, by: number) =>
    inTurn(() => {
      const from = slides.indexOf(slide)
      // Both checks are needed: a slide that has gone has position -1, and moving that by 1 would
      // give 0, a place that exists.
      if (from < 0 || !slides[from + by]) return
      // The inner `splice` runs first. Moving A by 1 in A, B, C leaves B, C, and A then goes in at
      // 1, which gives B, A, C.
      slides.splice(from + by, 0, ...slides.splice(from, 1))
      tellChange('move', slide)
    })

  const rename = (slide: CloudSlide, newTitle: string) =>
    inTurn(async () => {
      if (!slides.includes(slide)) return
      slide.title = newTitle
      tellPresentation({ op: 'updateslides', data: [parsed(slide)] })
      const id = serverIds.get(slide.id)
      // The editor posts its own messages, without the bridge script.
      if (id)
        parent.postMessage(
          { from: 'kdocs', op: 'slidesvg', data: [{ id, svg: slideSvg(slide, { marked: true }) }] },
          '*',
        )
      else tellPresentation({ op: 'uploadslides', data: await uploadUntilStored(slide) })
    })

  return { slides, parse, upload, insertAfter, remove, move, rename }
}

export type OpenDocument = ReturnType<typeof openDocument>
