import { bridge } from '@/renderer/common/bridge'
import { session } from '@/renderer/common/session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { onScopeDispose } from 'vue'
import { useRouter } from 'vue-router'
import { waitBriefly } from '../common/pending-save'
import type { Editor } from './session/use-editor'

/** Closing the window saves the scheme and returns to the index. If the save fails, the teacher may stay. */
export function useEditorClosing({ saveForms, savePending }: Editor): void {
  const { t } = useI18n()
  const router = useRouter()
  const confirm = useOwnConfirm()
  let isSaving = false

  function leave(): void {
    if (router.currentRoute.value.name !== 'edit') return
    if (router.options.history.state['back']) router.back()
    // Without a page to go back to, the window could never be closed.
    else void router.replace({ name: 'index' })
  }

  async function checkClose(): Promise<void> {
    if (isSaving) return
    isSaving = true
    const areFormsSaved = await waitBriefly(saveForms())
    const isSaved = await waitBriefly(savePending())
    isSaving = false
    if (areFormsSaved && isSaved) return leave()
    // This question takes the place of the sign-out dialog, if the save has opened that.
    session.logoutConfirmVisible = false
    confirm({
      data: {
        title: t('common.prompt'),
        message: t(isSaved ? 'director.LeaveCardUnsaved' : 'director.LeaveUnsaved'),
        confirmText: t('director.LeaveAnyway'),
        confirmClass: 'del',
        cancelText: t('common.cancel'),
        showCancel: true,
      },
      confirm: leave,
    })
  }

  onScopeDispose(bridge.on('check-close', () => void checkClose()))
}
