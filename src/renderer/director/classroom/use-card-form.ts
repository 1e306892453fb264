/*
 * Loads one member's Chinese and English business card into a form, sends the edited pair to the
 * service, and copies it into the store and into the slides that show this person. The text of
 * both cards as last loaded or sent is kept in `saved`, and comparing it with the present text
 * decides whether there is anything to save. That comparison runs when the editor saves its forms
 * and when the form unmounts. Closing the form switches the toolbar panel first, which tells the
 * unmount hook to save nothing.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useI18n } from '@/renderer/ui/i18n'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { useToast } from '@/renderer/ui/use-toast'
import { ToolbarPanel, USE } from '@/shared/director-constants'
import type { BusinessCard, BusinessCardPair, DirectorMember } from '@/shared/records/director'
import { useStore } from '@/store'
import { onBeforeUnmount, onScopeDispose, ref } from 'vue'
import { getBusinessCardFromLocal } from '../common/business-cards'
import { trackSave } from '../common/pending-save'
import { logged } from '../common/programs-mixin'
import { fillPanel, frameOf, nameFrame } from '../common/scheme'
import { useEditor } from '../editor/session/use-editor'

export function closeCardForm(): void {
  const { dispatch } = useStore()
  dispatch('director/setToolbarActive', ToolbarPanel.CLASSROOM)
  dispatch('director/setEditedUser', null)
}

/** The business card of the store's `editedUser`, as it is being edited. */
export function useCardForm() {
  const { state, dispatch } = useStore()
  const { editSlides, saveNow, onSaveForms } = useEditor()
  const { t } = useI18n()
  const toast = useToast()
  const showFailure = useFailureToast()
  // Read once at setup, so a save still goes to the scheme and person the form was opened for
  // after the store has moved on.
  const { program, editedUser } = state.director
  const liveCasterId = program?.liveCasterId ?? 0

  const zhUser = ref<BusinessCard>({
    language: 'zh',
    name: '',
    university: '',
    department: '',
    professional: '',
    introduction: '',
  })
  const enUser = ref<Partial<BusinessCard>>({ language: 'en' })
  const isLoading = ref(false)
  const written = () => JSON.stringify([zhUser.value, enUser.value])
  let saved = written()

  let isOpen = true
  onScopeDispose(() => (isOpen = false))

  async function getBusinessCard({ identityId: identity, name, avatar }: DirectorMember): Promise<void> {
    isLoading.value = true
    const call = callService('GET', API.director.get_business_card, { liveCasterId, identityId: identity })
    const reply = await logged('getBusinessCard:', call)
    isLoading.value = false
    // An empty form cannot be saved, so it never replaces a card that the service did not hand out.
    if (reply.ok ? !reply.data : !reply.isNetworkError) return

    const records = reply.data ?? []
    // The window's own copy counts only if there are no records at all, as after a network error.
    // A lone Chinese record gets no English card from it.
    const local = records.length === 0 ? getBusinessCardFromLocal(identity) : undefined
    const zh = records.find(({ language }) => language === 'zh')
    const en = records.find(({ language }) => language === 'en') ?? local?.en
    zhUser.value = zh
      ? { ...zh, identity: zh.identity || identity, avatar: zh.avatar || avatar }
      : { ...zhUser.value, ...local?.zh, identity, name, avatar }
    if (en) enUser.value = { ...en, language: 'en', identity: en.identity || identity }
    // What was loaded counts as saved, so a form that is opened and left untouched sends nothing.
    saved = written()
  }
  if (editedUser?.identityId) void getBusinessCard(editedUser)

  function updateUserForSlides(card: BusinessCardPair): void {
    let isShown = false
    editSlides(slides => {
      for (const slide of slides) {
        const frame = frameOf(slide, card.identityId)
        if (frame?.use !== USE.USER) continue
        isShown = true
        nameFrame(frame, card.zh.name)
        fillPanel(slide, frame.association, card)
      }
    })
    // The scheme changes only if a slide shows this person.
    if (isShown) void saveNow()
  }

  /** Returns false if the service did not take the card. */
  async function handleSave(): Promise<boolean> {
    const identityId = zhUser.value.identity
    // Without an identity there is no card to send, and true keeps this from counting as a failed
    // save.
    if (!identityId) return true
    // An English card typed from scratch has only its language and texts, so it takes the identity
    // of the Chinese one.
    if (enUser.value.name) enUser.value.identity ||= identityId
    const [zh, en] = [{ ...zhUser.value }, { ...enUser.value }]
    const call = callService('POST', API.director.creat_business_card, { liveCasterId, list: [zh, en] })
    trackSave(call)
    // Taken before the answer arrives, so text typed meanwhile differs from it and keeps the form
    // open.
    saved = written()

    const card = { identityId, zh, en: { name: '', ...en } }
    updateUserForSlides(card)
    dispatch('director/addBusinessCard', card)

    const reply = await logged('handleSave:', call)
    if (!reply.ok) {
      // The form counts as changed again, so the next `saveChanges` sends the card even if nothing
      // more is typed.
      saved = ''
      showFailure(reply, t('director.SaveFailed'))
      return false
    }
    toast({ message: '名片保存成功', type: 'success' })
    // Another person's form may have taken this one's place, or the teacher has written on.
    if (isOpen && saved === written()) closeCardForm()
    return true
  }

  const saveChanges = () => saved === written() || handleSave()
  onSaveForms(saveChanges)
  // Another slide or another person's form can take this form's place. Cancelling it drops what was typed.
  onBeforeUnmount(() => {
    if (state.director.toolbarActive === ToolbarPanel.BUSINESSCARD) void saveChanges()
  })

  return { zhUser, enUser, isLoading, handleSave }
}
