import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { PreviewStatus, USE } from '@/shared/director-constants'
import type { DirectorMember, DirectorShape, DirectorSlide } from '@/shared/records/director'
import { useStore, type ReadOnly } from '@/store'
import { watch } from 'vue'
import { cardFor } from '../common/business-cards'
import { bindMember, fillPanel, findShape, frameOf, unbindFrame } from '../common/scheme'
import { useEditor } from '../editor/session/use-editor'

type Slide = ReadOnly<DirectorSlide>

const isPreviewed = ({ tags }: ReadOnly<DirectorShape>) => tags?.preview

/** A free frame with a card panel, or why the member cannot be previewed on this slide. */
function findPreviewShape(slide: Slide, { identityId }: DirectorMember) {
  const shapes = slide.shapes.filter(({ use, association }) => use === USE.USER && association)
  if (shapes.length === 0) return 'director.NoExtraCardTip'
  // Any frame counts: a slide shows nobody twice.
  if (frameOf(slide, identityId)) return 'director.HasUserTip'
  return shapes.find(({ tags }) => !tags?.uid) ?? 'director.NoExtraCardTip'
}

/** Shows the store's `previewUser` on trial in a frame of the current slide, until it is used or cancelled. */
export function businessCardPreviewMixin(): void {
  const { state, dispatch } = useStore()
  const { director } = state
  const { t } = useI18n()
  const toast = useToast()
  const { editSlide, addSnapshot, onSlideChange } = useEditor()

  async function previewBusinessCard(member: DirectorMember): Promise<void> {
    resetPreviewBusinessCard()
    const { currSlide: slide, program } = director
    if (!slide || !program) return
    const frame = findPreviewShape(slide, member)
    if (typeof frame === 'string') {
      dispatch('director/setPreviewUser', null)
      return toast({ message: t(frame), type: 'error', duration: 3000 })
    }
    const uid = member.identityId
    editSlide(slide, draft => {
      bindMember(draft, frame.id, member)
      findShape(draft, frame.id)!.tags = { type: USE.USER, uid, preview: true }
    })

    const card = await cardFor(program.liveCasterId, member)
    // By now the teacher may be on another slide, or the frame may show somebody else.
    editSlide(slide, draft => fillPanel(draft, frameOf(draft, uid)?.association, card))
  }

  function applyBusinessCard(): void {
    const slide = director.currSlide
    if (!slide?.shapes.some(isPreviewed)) return
    editSlide(slide, ({ shapes }) => (shapes.find(isPreviewed)!.tags!.preview = false))
    dispatch('director/setPreviewUser', null)
    addSnapshot()
  }

  function resetPreviewBusinessCard(slide: Slide | null = director.currSlide): void {
    if (!slide?.shapes.some(isPreviewed)) return
    editSlide(slide, draft => {
      for (const { id } of draft.shapes.filter(isPreviewed)) unbindFrame(draft, id)
    })
  }

  watch(
    () => director.previewUser,
    member => {
      if (!member) return resetPreviewBusinessCard()
      return member.previewStatus === PreviewStatus.APPLY ? applyBusinessCard() : previewBusinessCard(member)
    },
  )

  onSlideChange(left => {
    resetPreviewBusinessCard(left)
    resetPreviewBusinessCard()
    dispatch('director/setPreviewUser', null)
  })
}
