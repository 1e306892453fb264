/*
 * Binds a tile's surface to the camera of its current member, and can be run again whenever the
 * member, the video or the surface changes. The user's own camera becomes a local preview, any
 * other a remote view. `shownUser` remembers the remote view that was started, so that it is
 * stopped when the tile passes to another member or unmounts.
 */
import { useTimers } from '@/renderer/common/use-timers'
import type { Speaker } from '@/shared/records/meeting'
import { onBeforeUnmount, type Ref } from 'vue'
import {
  TRTCVideoFillMode_Fill,
  TRTCVideoRotation0,
  TRTCVideoStreamTypeBig,
  type TRTCRenderParams,
} from '../engine/engine-types'
import { trtcEngine } from '../engine/trtc-engine'
import { tryEngine } from '../engine/try-engine'
import { isLocalMember } from './local-member'

export const renderParams: TRTCRenderParams = {
  rotation: TRTCVideoRotation0,
  fillMode: TRTCVideoFillMode_Fill,
}

/** Has the TRTC engine draw a member's camera into the surface. */
export function useTrtcView(member: () => Speaker, surface: Readonly<Ref<HTMLElement | null>>) {
  const { after } = useTimers()
  /** The remote user whose view this tile has started. */
  let shownUser: string | undefined

  function unbindRenderer(): void {
    const userId = shownUser
    // Cleared before the engine is called, so a second call finds nothing to stop.
    shownUser = undefined
    if (userId)
      void tryEngine('unbindRenderer', () => trtcEngine.value?.stopRemoteView(userId, TRTCVideoStreamTypeBig))
  }

  function initTencent(): void {
    const { id, video } = member()
    const [engine, view, userId] = [trtcEngine.value, surface.value, String(id)]
    // Comes before the early return, so a tile that passes from member 5 to member 6 drops the
    // view of 5 even if 6 has no video.
    if (shownUser !== userId) unbindRenderer()
    if (!engine || !view || !video) return

    void tryEngine('initTencent', () => {
      if (isLocalMember(id)) {
        engine.startLocalPreview(view)
        engine.setLocalRenderParams(renderParams)
        return
      }
      const setParams = () => engine.setRemoteRenderParams(userId, TRTCVideoStreamTypeBig, renderParams)
      engine.startRemoteView(userId, view, TRTCVideoStreamTypeBig)
      shownUser = userId
      setParams()
      // On a surface higher than wide, the parameters are sent again after 3 s, provided the
      // member shown by then has video.
      if (view.offsetHeight > view.offsetWidth)
        after(3000, () => member().video && void tryEngine('initTencent', setParams))
    })
  }

  onBeforeUnmount(unbindRenderer)
  return { initTencent }
}
