/*
 * Handles drops on a frame, the editing of its card and its removal. A drop is checked against the
 * slide shown at that moment, and changes to the slide go through `editor.editSlide` to the
 * functions of the scheme module. A member's frame is bound at once, while the card follows when
 * it has been fetched. The snapshot is taken after both.
 */
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import type { DirectorMember, DirectorShape, DirectorSlide } from '@/shared/records/director'
import { sameId } from '@/shared/records/id'
import { useStore } from '@/store'
import { cardFor } from '../../common/business-cards'
import { ToolbarPanel, USE } from '@/shared/director-constants'
import { applyCard, bindMember, bindShare, frameOf, showsShare, unbindFrame } from '../../common/scheme'
import { useEditor } from '../session/use-editor'

/** Drag data can come from another program. */
function readMember(json: string): DirectorMember | undefined {
  try {
    const member = JSON.parse(json) as DirectorMember
    // An id of 0 is accepted, as only null and undefined are ruled out. Text that is empty or no
    // JSON, and the JSON value null, throw here and end in the catch.
    return member.identityId != null && typeof member.name === 'string' ? member : undefined
  } catch {
    return undefined
  }
}

/** What the teacher does with a frame on the canvas: drop something on it, edit its card, empty it. */
export function useFrameBinding(frame: () => DirectorShape) {
  const { t } = useI18n()
  const { state, dispatch } = useStore()
  const toast = useToast()
  const editor = useEditor()

  function refuse(key: 'director.TipsOnlyVideo' | 'director.CannotRepeatedly'): void {
    toast({ type: 'warning', message: t(key), duration: 3000 })
  }

  async function dropMember(shown: DirectorSlide, member: DirectorMember): Promise<void> {
    // Read before the wait below, so that the binding and the test for a panel concern the frame
    // that received the drop.
    const { id, association } = frame()
    if (frameOf(shown, member.identityId)) return refuse('director.CannotRepeatedly')
    editor.editSlide(shown, slide => bindMember(slide, id, member))
    if (!association) return
    // The member may have left the frame when the card arrives. `applyCard` looks for the frame by
    // member, not by frame id, so it cannot write this card over another guest's.
    const card = await cardFor(state.director.program!.liveCasterId, member)
    // Another slide may be shown by now.
    editor.editSlide(shown, slide => applyCard(slide, member.identityId, card))
  }

  function dropShare(shown: DirectorSlide): void {
    if (showsShare(shown)) refuse('director.CannotRepeatedly')
    else editor.editSlide(shown, slide => bindShare(slide, frame().id))
  }

  async function handleDrop({ dataTransfer }: DragEvent): Promise<void> {
    // Kept for the whole drop, because the current slide can change during the wait for the card.
    const shown = state.director.currSlide
    if (!frame().use || !shown || !dataTransfer) return
    const type = dataTransfer.getData('type')
    if (type === USE.SCREENSHARE) {
      if (frame().use === USE.USER) return refuse('director.TipsOnlyVideo')
      dropShare(shown)
    } else if (type === USE.USER) {
      const member = readMember(dataTransfer.getData('user'))
      if (member) await dropMember(shown, member)
    }
    editor.addSnapshot()
  }

  function handleEdit(): void {
    // A bound member who is not in the store's list cannot be edited, and the toolbar stays as it
    // is.
    const member = state.director.members.find(({ identityId }) => sameId(identityId, frame().tags?.uid))
    if (!member) return
    dispatch('director/setEditedUser', member)
    dispatch('director/setToolbarActive', ToolbarPanel.BUSINESSCARD)
  }

  function handleRemove(): void {
    // Must come before the unbinding, which sets `tags` to null and with it drops the preview
    // mark.
    if (frame().tags?.preview) dispatch('director/setPreviewUser', null)
    editor.editSlide(state.director.currSlide!, slide => unbindFrame(slide, frame().id))
  }

  return { handleDrop, handleEdit, handleRemove }
}
