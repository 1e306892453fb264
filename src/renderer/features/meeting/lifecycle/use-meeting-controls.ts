import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import { useStore } from '@/store'
import { useRouter } from 'vue-router'

/** The microphone, camera and share buttons of either bar. `picker` is the route of its screen picker. */
export function useMeetingControls(picker: string) {
  const { state, dispatch } = useStore()
  const { lessonId, showLoading } = useLessonSession()
  const { t } = useI18n()
  const { after } = useTimers()
  const router = useRouter()
  const toast = useToast()
  const confirm = useOwnConfirm()

  function handleSetAudio(): void {
    if (state.meeting.canEnableMic) dispatch('toggleMeetingDevice', 'audio')
    else toast({ message: t('teacher.nomicdevice'), type: 'warning', duration: 3000 })
  }

  function handleSetVideo(): void {
    if (state.meeting.canEnableCamera) dispatch('toggleMeetingDevice', 'video')
  }

  function handleShareScreen(): void {
    const chooseScreen = () => void router.push(picker)
    if (!state.meeting.otherscreen) return chooseScreen()
    const { uid = 0, sharename = '' } = state.shareInfo ?? {}
    confirm({
      data: {
        title: t('student.tip'),
        message: t('meeting.sharescreenconfirm', { name: sharename }),
        confirmText: t('common.finishok'),
        cancelText: t('common.cancel'),
        showCancel: true,
      },
      confirm() {
        dispatch('setSocketMsg', {
          op: 'alertothershared',
          lessonid: lessonId.value,
          share_id: uid,
          replace_user: state.user?.name ?? '',
        })
        showLoading(3000)
        after(3000, chooseScreen)
      },
    })
  }

  return { handleSetAudio, handleSetVideo, handleShareScreen }
}
