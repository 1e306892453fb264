import { bridge } from '@/renderer/common/bridge'
import { useTimers } from '@/renderer/common/use-timers'
import { mainScenes, screeningScenes, useMainScene } from '@/renderer/features/presenter/scenes'
import { AddinStatusMap, sceneStatusMap as Scene } from '@/shared/constants'
import { useStore } from '@/store'
import { onScopeDispose, watch } from 'vue'
import { useRoute } from 'vue-router'
import { activate } from '../common/addin/messages'

/** Keeps the scene true to what is on screen, and passes focus and clicks between us and the add-in's show. */
export function useScenes(): void {
  const { state, dispatch, subscribe } = useStore()
  const { mainScene, handleSetMainPage } = useMainScene()
  const route = useRoute()
  const { after } = useTimers()

  watch(() => route.name, handleSetMainPage)
  watch(
    () => state.visibleRollcall,
    isVisible => !isVisible && !state.menuVisible && handleSetMainPage(),
  )
  watch(
    mainScene,
    scene => {
      // The menu belongs to a running show.
      const closesMenu = state.menuVisible && !screeningScenes.has(scene)
      if (closesMenu) dispatch('setMenuVisible', false)
      if (closesMenu || mainScenes.has(state.scene)) handleSetMainPage()
    },
    { immediate: true },
  )

  // A menu command that opened nothing must not leave the keys with the closed menu.
  watch(
    () => state.menuVisible,
    isVisible =>
      isVisible || after(1000, () => state.scene === Scene.MENU && !state.menuVisible && handleSetMainPage()),
  )

  const activateAddin = (active: boolean) => state.activated || activate(active)

  watch(
    () => state.scene,
    (scene, before) => {
      const showRuns = state.addinStatus === AddinStatusMap.SCREENING
      const showInFront = scene === Scene.ADDINSCREENING
      if (showInFront || (before === Scene.ADDINSCREENING && showRuns)) activateAddin(showInFront)

      if (showRuns) {
        bridge.send('toggle-win-focus', { focus: !showInFront })
        return
      }
      const waitingRoomOpens =
        scene === Scene.QR && before === Scene.DEFAULT && state.addinStatus === AddinStatusMap.QR
      if (waitingRoomOpens && bridge.platform === 'darwin') bridge.send('toggle-win-focus', { focus: true })
    },
  )

  /** The show was last asked to take the keyboard, or to do without. Each window that closes over it asks too. */
  let asked: boolean | undefined

  /** The scene has changed since: the show has taken the keyboard from what is open over it, or still lacks it. */
  function correctKeyboard(): void {
    const showInFront = state.scene === Scene.ADDINSCREENING
    if (showInFront === asked || state.addinStatus !== AddinStatusMap.SCREENING) return
    activateAddin(showInFront)
    bridge.send('toggle-win-focus', { focus: !showInFront })
  }

  onScopeDispose(
    subscribe(({ type, payload }) => {
      if (type === 'sendAddinMsg' && payload?.op === 'activate') asked = payload.active
      // The add-in has answered.
      if (type === 'setActivated' && !payload) correctKeyboard()
    }),
  )
}
