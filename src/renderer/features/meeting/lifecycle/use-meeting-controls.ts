/*
 * Turns presses on the meeting buttons into changes of the store or of the route, without touching
 * an engine. A microphone that cannot be enabled gives a warning, a camera in that case nothing.
 */
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { useStore } from '@/store'
import { useRouter } from 'vue-router'
import { useShareTurn } from '../share/use-share-turn'

/** The microphone, camera and share buttons of either bar. `picker` is the route of its screen picker. */
export function useMeetingControls(picker: string) {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const router = useRouter()
  const toast = useToast()
  const takeShareTurn = useShareTurn()

  function handleSetAudio(): void {
    if (state.meeting.canEnableMic) dispatch('toggleMeetingDevice', 'audio')
    else toast({ message: t('teacher.nomicdevice'), type: 'warning', duration: 3000 })
  }

  function handleSetVideo(): void {
    if (state.meeting.canEnableCamera) dispatch('toggleMeetingDevice', 'video')
  }

  // The route changes inside the callback, so whether and when the picker opens is up to
  // takeShareTurn.
  const handleShareScreen = () => takeShareTurn(() => void router.push(picker))

  return { handleSetAudio, handleSetVideo, handleShareScreen }
}
