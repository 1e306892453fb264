/*
 * Sends the teacher's meeting-wide bans to the service and mirrors them in the store once they are
 * accepted. The device ban goes through a dialog: `ban` holds its two choices, `banCode` packs
 * them into one number for the request, and `banOptions` unpacks the stored number into the
 * choices again. Screen sharing has its own request, and muting everybody is a socket message sent
 * after a confirmation.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useI18n } from '@/renderer/ui/i18n'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import { useStore } from '@/store'
import { whenever } from '@vueuse/core'
import { reactive, ref } from 'vue'
import { banCode, banOptions } from './ban-code'

/** The teacher's controls over the whole meeting. A request that fails changes nothing. */
export function useInteractiveControl(hideControl: () => void) {
  const { state, dispatch } = useStore()
  const { send } = useLessonSession()
  const { t } = useI18n()
  const toast = useToast()
  const showFailure = useFailureToast()
  const confirm = useOwnConfirm()
  const ban = reactive({ fsVideo: true, fsCoInstructor: true })
  const showConfirmBanned = ref(false)

  // `whenever` runs for truthy codes only. When a ban is lifted with code 0, the two choices keep
  // their last values.
  whenever(
    () => state.meeting.bandevice,
    code => Object.assign(ban, banOptions(code)),
  )

  async function handleChangScreenState(code: number): Promise<void> {
    const reply = await callService('POST', API.forbidden_share_screen, { fss_state: code })
    if (!reply.ok) return showFailure(reply)
    // A reply can be ok and still carry no data. Then the store keeps its old value and no message
    // appears.
    if (!reply.data) return
    dispatch('changeMeeting', { fssState: code })
    toast({ message: t('teacher.sharepermissionchanged'), type: 'success' })
  }

  // Serves both ways: 0 lifts the ban and any other code sets one, which also decides the toast's
  // text. The panel and the dialog close only after success, so a failed request leaves them open
  // for another try.
  async function handlePostBanDevice(code: number): Promise<void> {
    const reply = await callService('POST', API.forbidden_speech, { fs_state: code })
    if (!reply.ok) return showFailure(reply)
    if (!reply.data) return
    dispatch('changeMeeting', { bandevice: code })
    hideControl()
    showConfirmBanned.value = false
    toast({ message: t(code ? 'teacher.otherbanned' : 'teacher.otherreleasebanned'), type: 'success' })
  }

  function handleDisableAllAudio(): void {
    // The ids are collected when the question is asked, and the confirmation sends this same list.
    const uid = state.speakers.map(({ id }) => id)
    confirm({
      data: {
        title: t('teacher.membermute'),
        message: t('teacher.membermutetip'),
        showCancel: true,
        confirmText: t('common.finishok'),
        cancelText: t('common.cancel'),
      },
      confirm: () => send('controldevice', { type: 'audio', value: false, uid }),
    })
  }

  return {
    ban,
    showConfirmBanned,
    handleChangScreenState,
    handlePostBanDevice,
    handleDisableAllAudio,
    handleShowDialog: () => (showConfirmBanned.value = true),
    handleCancel: () => (showConfirmBanned.value = false),
    handleConfirmBanned: () => handlePostBanDevice(banCode(ban)),
  }
}
