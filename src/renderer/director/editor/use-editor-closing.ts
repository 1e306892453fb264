import { bridge } from '@/renderer/common/bridge'
import { session } from '@/renderer/common/session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { onScopeDispose } from 'vue'
import { useRouter } from 'vue-router'
import { callOffStarts } from '../classroom/director-start'
import { waitBriefly } from '../common/pending-save'
import { useUnendedQuestion } from '../common/use-unended-question'
import type { Editor } from './session/use-editor'

/** Closing the window saves the scheme and returns to the index. If the save fails, the teacher may stay. */
export function useEditorClosing({ saveForms, savePending }: Editor): void {
  const { t } = useI18n()
  const router = useRouter()
  const confirm = useOwnConfirm()
  const askUnended = useUnendedQuestion(true)
  let isSaving = false

  function leave(): void {
    if (router.currentRoute.value.name !== 'edit') return
    if (router.options.history.state['back']) router.back()
    // Without a page to go back to, the window could never be closed.
    else void router.replace({ name: 'index' })
  }

  /** If something can't be saved, the teacher may leave without it. */
  async function save(): Promise<boolean> {
    const areFormsSaved = await waitBriefly(saveForms())
    const areSlidesSaved = await waitBriefly(savePending())
    if (areFormsSaved && areSlidesSaved) return true
    // This question takes the place of the sign-out dialog, if the save has opened that.
    session.logoutConfirmVisible = false
    confirm({
      data: {
        title: t('common.prompt'),
        message: t(areFormsSaved ? 'director.LeaveUnsaved' : 'director.LeaveCardUnsaved'),
        confirmText: t('director.LeaveAnyway'),
        confirmClass: 'del',
        cancelText: t('common.cancel'),
        showCancel: true,
      },
      confirm: leave,
    })
    return false
  }

  async function checkClose(): Promise<void> {
    if (isSaving) return
    isSaving = true
    const isSaved = await save()
    isSaving = false
    if (isSaved) leave()
  }

  const close = () => bridge.send('close-director')

  /** Saves, and calls off a start that is under way. If its lesson may not have ended, the teacher is asked. */
  async function readyToClose(): Promise<boolean> {
    const settling = waitBriefly(callOffStarts())
    const isSaved = await save()
    const hasSettled = Boolean(await settling)
    if (isSaved && !hasSettled) askUnended(async () => (await readyToClose()) && close(), close)
    return isSaved && hasSettled
  }

  async function saveBeforeSignOut(): Promise<void> {
    bridge.send('director-saved', await readyToClose())
  }

  onScopeDispose(bridge.on('director-save-before-sign-out', () => void saveBeforeSignOut()))
  onScopeDispose(bridge.on('check-close', () => void checkClose()))
}
