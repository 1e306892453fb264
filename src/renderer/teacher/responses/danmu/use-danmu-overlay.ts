import { bridge } from '@/renderer/common/bridge'
import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { AddinStatusMap } from '@/shared/constants'
import { useStore } from '@/store'
import { computed, onBeforeUnmount, onScopeDispose, ref, watch, type Ref } from 'vue'
import { useRoute } from 'vue-router'

/** Opens and closes the danmu window. Returns whether the lesson page has to embed the overlay instead. */
export function useDanmuOverlay(embeddedOverlay: Readonly<Ref<{ handleShowOpenTips(): void } | null>>) {
  const { state } = useStore()
  const { onMessages } = useLessonSession()
  const { after } = useTimers()
  const route = useRoute()

  const isMinimized = ref(false)
  onScopeDispose(bridge.on('main-minimized', minimized => (isMinimized.value = minimized)))
  /** The end of the show has minimised the window, and danmu would fly over the bare desktop. */
  const isShowOver = () => state.addinStatus === AddinStatusMap.QUIT && isMinimized.value
  const isRolling = () => state.danmuStatus && state.rollDanmu && !isShowOver()
  /** On Windows 7 the window is not used during a Tencent Meeting. */
  const embeds = () => state.isWin7 && state.enableTXMeet
  const close = () => bridge.send('close-danmu-live')

  function open(showOpen = false): void {
    if (isRolling() && !embeds()) bridge.send('open-danmu-live', { showOpen })
  }

  /** The embedded overlay is loaded on first use, so its notice may have to wait. */
  let owesNotice = false
  watch(embeddedOverlay, overlay => {
    if (owesNotice) overlay?.handleShowOpenTips()
    owesNotice = false
  })

  /** A teacher who comes from the student view has seen that danmu are on, and needs no notice. */
  let isTakingOver = route.query['from'] === 'student'
  onMessages({ turnondanmu: () => void (isTakingOver = false) })

  watch([() => state.danmuStatus, () => state.rollDanmu, isShowOver], ([isOn], [wasOn]) => {
    const switchedOn = isOn && !wasOn && !isTakingOver
    owesNotice = switchedOn && isRolling() && embeds()
    if (isRolling()) open(switchedOn)
    else close()
  })

  watch(
    () => state.enableTXMeet,
    isMeeting => {
      if (embeds()) close()
      else if (!isMeeting) after(500, open)
    },
  )

  /** Nobody could read a toast under the danmu, which fly over the window's upper two fifths. */
  const placeToasts = (top: string) => document.documentElement.style.setProperty('--toast-top', top)
  watch(isRolling, isOn => placeToasts(isOn ? '40vh' : ''), { immediate: true })

  onBeforeUnmount(() => {
    close()
    placeToasts('')
  })

  return computed(() => embeds() && isRolling())
}
