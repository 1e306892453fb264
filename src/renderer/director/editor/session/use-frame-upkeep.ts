/*
 * Watches the class members and the scheme's link to a class, and unbinds frames that no longer
 * have anyone to show. Both watchers edit through the editor, so the changes count as edits of the
 * scheme.
 */
import type { DirectorShape } from '@/shared/records/director'
import { sameId } from '@/shared/records/id'
import { useStore } from '@/store'
import { watch } from 'vue'
import { USE } from '@/shared/director-constants'
import { unbindFrame } from '../../common/scheme'
import type { Editor } from './use-editor'

/** Frees the frames of members who have left the class, and every frame when the class is unlinked. */
export function useFrameUpkeep(editor: Editor): void {
  const { state } = useStore()

  const unbindFrames = (isStale: (frame: DirectorShape) => unknown) =>
    editor.editSlides(slides => {
      for (const slide of slides) slide.shapes.filter(isStale).forEach(({ id }) => unbindFrame(slide, id))
    })

  const showsMember = ({ use, tags }: DirectorShape) => use === USE.USER && tags?.uid != null

  watch(
    () => state.director.members,
    members => {
      // The list is also emptied while a scheme loads, which must not free every frame.
      if (!members.length) return
      const isMember = ({ tags }: DirectorShape) =>
        members.some(({ identityId }) => sameId(identityId, tags?.uid))
      unbindFrames(frame => showsMember(frame) && !isMember(frame))
    },
  )

  watch(
    () => state.director.program,
    (program, previous) => {
      // Goes on only when a link was there and is gone, not when a scheme without a class is
      // loaded.
      if (!program || program.classroomId || !previous?.classroomId) return
      const isBound = (frame: DirectorShape) =>
        showsMember(frame) || (frame.use === USE.SCREENSHARE && frame.tags)
      if (unbindFrames(isBound)) void editor.saveNow()
    },
  )
}
