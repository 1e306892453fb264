/*
 * Fills the picker on mount with screens and windows from the TRTC engine or the platform,
 * depending on `meetingSDK`, and turns the selected one into the user's share. Confirming first
 * goes through the share turn, which may ask and wait. Then the share info is stored, the system
 * audio is switched, and shortly afterwards the `screen` count is raised and the page is left. A
 * missing permission, a lost right to share or the end of the meeting also leads back.
 */
import { bridge } from '@/renderer/common/bridge'
import { useTimers } from '@/renderer/common/use-timers'
import { useGoBack } from '@/renderer/features/lesson/use-go-back'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { LessonType, MeetingMode, ShareType } from '@/shared/constants'
import type { ShareInfo } from '@/shared/records/meeting'
import { useStore } from '@/store'
import { whenever } from '@vueuse/core'
import { computed, onMounted, ref, shallowRef, watch } from 'vue'
import { trtcEngine } from '../engine/trtc-engine'
import { tryEngine } from '../engine/try-engine'
import { ownShareSource } from '../share-source'
import { hasShareScreenPerm } from '../rights'
import { listEngineSources, listPlatformSources, type SourceEntry } from './share-sources'
import { useShareTurn } from './use-share-turn'

/** Lists what can be shared, and starts the share of the chosen source. */
export function useCapturer() {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const { after } = useTimers()
  const confirm = useOwnConfirm()
  const goBack = useGoBack()
  const takeShareTurn = useShareTurn()

  const sources = shallowRef<SourceEntry[]>([])
  const displays = computed(() => sources.value.filter(({ type }) => type === ShareType.DISPLAY))
  // Defined by exclusion, because a window has type 0 from the engine but `ShareType.WINDOW` from
  // the platform.
  const windows = computed(() => sources.value.filter(({ type }) => type !== ShareType.DISPLAY))
  const select = shallowRef<SourceEntry>()
  const hasPermission = ref(true)
  const screenAudio = ref(true)
  // Set once a share begins and never reset, so confirming and cancelling do nothing from then on.
  let isConfirmed = false

  async function listSources(): Promise<void> {
    const { result } = await bridge.invoke('check-screen-permission')
    hasPermission.value = result === 'granted'
    if (state.meetingSDK === 'tencent') {
      sources.value = await listEngineSources()
      // Undefined if the engine lists no screen; `share` then returns without doing anything until
      // a source is selected.
      select.value = displays.value[0]
    } else if (state.meetingSDK === 'local') {
      sources.value = await listPlatformSources()
      // Without the permission, the system lists no windows.
      if (!windows.value.length) hasPermission.value = false
    }
  }

  /** Somebody else may have begun to share since the picker was opened. */
  const handleConfirm = () => void (isConfirmed || takeShareTurn(share))

  function share(): void {
    // Checked again here because the share turn may call this seconds after the click. If two
    // confirmations are waiting, the first to arrive shares and the second stops here.
    if (!select.value || isConfirmed) return
    isConfirmed = true
    const { type, id, name, isLumora } = select.value
    const uid = state.user?.identityId ?? state.user?.id ?? 0
    const shareInfo: ShareInfo = { uid, type, id, name, width: 0, height: 0, isLumora, sharename: '' }
    dispatch('setShareInfo', shareInfo)
    ownShareSource.value = shareInfo
    dispatch('setMeetingLayout', MeetingMode.ACTIVE)

    // Stays undefined for any other SDK, which turns the audio calls below into no-ops.
    const engine = state.meetingSDK === 'tencent' ? trtcEngine.value : undefined
    void tryEngine('systemAudioLoopback', () =>
      screenAudio.value ? engine?.startSystemAudioLoopback() : engine?.stopSystemAudioLoopback(),
    )
    after(100, () => {
      // The count is read when the timer fires, not at the click, so a change made in between is
      // kept.
      dispatch('changeMeeting', { screen: state.meeting.screen + 1, screenAudio: screenAudio.value })
      goBack()
    })
  }

  onMounted(() => tryEngine('listSources', listSources))
  // Another device has taken the user's place in the meeting, or the meeting is over.
  whenever(() => state.isBanned || (state.lesson && state.lesson.type !== LessonType.INTERACTIVE), goBack)
  // A student has lost the connection to the meeting, or the right to share.
  watch(
    () => state.student.hasJoined && hasShareScreenPerm(),
    mayShare => mayShare || goBack(),
  )
  // Runs only on a change, and the value starts as true, so a granted permission shows no dialog.
  // If the permission is refused and no windows are listed either, the value is set to false twice
  // but the user is asked once.
  watch(hasPermission, () =>
    confirm({
      data: {
        title: t('common.prompt'),
        message: t('meeting.nopermissiontoshare'),
        showCancel: false,
        confirmText: t('teacher.iknown'),
      },
      confirm: goBack,
    }),
  )

  return {
    displays,
    windows,
    select,
    hasPermission,
    screenAudio,
    handleConfirm,
    // After a confirmation the timer in `share` goes back by itself, so a cancel must not do it as
    // well.
    handleCancel: () => void (isConfirmed || goBack()),
  }
}
