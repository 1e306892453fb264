/*
 * Changes the slide list in the store and on the service together. Adding and deleting run inside
 * the saver's changeList, where returning false marks the scheme as unsaved, so that a full save
 * follows. Moving and renaming change the store first and then send the slides through saveSlides.
 */
import { API } from '@/renderer/common/api'
import { callService, type CallFailure } from '@/renderer/common/call-service'
import type { DirectorSlide } from '@/shared/records/director'
import { useStore } from '@/store'
import { copySlide } from '../../common/scheme'
import type { SchemeSaver } from './scheme-saver'
import type { SlideRef, WorkingSlides } from './working-slides'

/** Changes of the slide list. Adding and deleting take effect once the service has accepted them. */
export function useSlideList(
  slides: WorkingSlides,
  saver: SchemeSaver,
  { addSnapshot, showFailure }: { addSnapshot: () => void; showFailure: (failure: CallFailure) => void },
) {
  const { state, dispatch } = useStore()

  /** Adds a copy of a layout or slide. Without `after`, or if that slide is gone, it goes to the end. */
  function addSlide(source: DirectorSlide, after?: SlideRef): Promise<boolean> {
    const slide = copySlide(source)
    // Worked out once for the index that is sent and again for the insertion, since the list may
    // change during the call.
    function insertPosition(): number {
      const position = after ? slides.positionOf(after) : -1
      return position < 0 ? slides.list().length : position + 1
    }

    return saver.changeList(async ({ liveCasterId }) => {
      slide.index = insertPosition() + 1
      const reply = await callService('POST', API.director.add_slide, { liveCasterId, slide })
      if (!reply.data) {
        if (!reply.ok) showFailure(reply)
        return false
      }
      const id = reply.data.slideId
      saver.noteSlideId(id)
      slides.editSlides(list => list.splice(insertPosition(), 0, { ...slide, id }))
      addSnapshot()
      return true
    })
  }

  function duplicateSlide(position: number): void {
    slides.flush()
    const source = slides.list()[position]
    if (source) void addSlide(source, source)
  }

  function deleteSlide(slide: SlideRef): Promise<boolean> {
    return saver.changeList(async ({ liveCasterId }) => {
      // Looked up only now, as the full save in changeList may just have given the slide its id.
      const id = slides.list()[slides.positionOf(slide)]?.id
      if (id == null) return false
      const reply = await callService('POST', API.director.delete_slides, { liveCasterId, slideIds: [id] })
      // Forgotten even if the call failed, since the service may have deleted it all the same. The
      // next full save then treats the slide as new.
      saver.forgetSlideId(id)
      if (!reply.ok) {
        showFailure(reply)
        return false
      }
      const position = slides.positionOf({ ...slide, id })
      // A position of -1 would make splice remove the last slide.
      if (position >= 0) slides.editSlides(list => list.splice(position, 1))
      addSnapshot()
      return true
    })
  }

  /** The moved slide becomes the current one. */
  function moveSlide(from: number, to: number): void {
    if (from === to || !slides.list()[from]) return
    // `to` counts in the list without the moved slide: 0 onto 2 turns A, B, C, D into B, C, A, D.
    slides.editSlides(list => list.splice(to, 0, ...list.splice(from, 1)), to)
    void saver.saveSlides(list => list)
  }

  function renameCurrentSlide(title: string): void {
    const { slideIndex, currSlide } = state.director
    if (!currSlide) return
    dispatch('director/updateSlideTitle', { index: slideIndex, title })
    // Found by reference when its turn comes, as another slide may be current by then.
    void saver.saveSlides(list => list.filter((_, position) => position === slides.positionOf(currSlide)))
  }

  return { addSlide, duplicateSlide, deleteSlide, moveSlide, renameCurrentSlide }
}
