import { useTimers } from '@/renderer/common/use-timers'
import {
  TRTCVideoFillMode_Fill,
  TRTCVideoStreamTypeBig,
} from '@/renderer/features/meeting/engine/engine-types'
import { trtcEngine } from '@/renderer/features/meeting/engine/trtc-engine'
import { tryEngine } from '@/renderer/features/meeting/engine/try-engine'
import { isLocalMember } from '@/renderer/features/meeting/tiles/local-member'
import { renderParams } from '@/renderer/features/meeting/tiles/use-trtc-view'
import type { Speaker } from '@/shared/records/meeting'
import { onUnmounted, watch, type Ref } from 'vue'
import { useFaceCentring } from './face/use-face-centring'

const bindDelay = 300

/** One entry for each participant view of this window. The engine stops all views of a participant at once. */
const activeSlideUsers: string[] = []

/** Has the engine draw the member's camera into the surface. A view keeps its member for as long as it lives. */
export function useParticipantVideo(member: () => Speaker, surface: Readonly<Ref<HTMLElement | null>>): void {
  const { after } = useTimers()
  const centring = useFaceCentring(member, surface)
  const userId = String(member().id)
  /** The outgoing slide shows this participant too. Waiting would put a gap into the programme. */
  let isHandedOver = activeSlideUsers.includes(userId)
  activeSlideUsers.push(userId)

  function initTencent(): void {
    const [engine, view] = [trtcEngine.value, surface.value]
    if (!engine || !view) return
    if (isLocalMember(userId)) {
      engine.startLocalPreview(view)
      engine.setLocalViewFillMode(TRTCVideoFillMode_Fill)
      return
    }
    const setParams = () => engine.setRemoteRenderParams(userId, TRTCVideoStreamTypeBig, renderParams)
    engine.startRemoteView(userId, view, TRTCVideoStreamTypeBig)
    setParams()
    after(5000, () => void tryEngine('initTencent', setParams))
    centring.start()
  }

  // The surface exists only while the camera is on.
  watch(
    [surface, trtcEngine],
    ([view], _before, onCleanup) => {
      centring.stop()
      if (!view) return
      const bind = () => void tryEngine('initTencent', initTencent)
      if (isHandedOver) bind()
      else onCleanup(after(bindDelay, bind))
      isHandedOver = false
    },
    { flush: 'post' },
  )

  onUnmounted(() => {
    activeSlideUsers.splice(activeSlideUsers.indexOf(userId), 1)
    if (activeSlideUsers.includes(userId)) return
    void tryEngine('stopRemoteView', () => trtcEngine.value?.stopRemoteView(userId, TRTCVideoStreamTypeBig))
  })
}
