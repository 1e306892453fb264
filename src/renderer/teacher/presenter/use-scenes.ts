import { bridge } from '@/renderer/common/bridge'
import { useTimers } from '@/renderer/common/use-timers'
import { mainScenes, screeningScenes, useMainScene } from '@/renderer/features/presenter/scenes'
import { AddinStatusMap, sceneStatusMap as Scene } from '@/shared/constants'
import { useStore } from '@/store'
import { watch } from 'vue'
import { useRoute } from 'vue-router'
import { activate } from '../common/addin/messages'

/** Keeps the scene true to what is on screen, and passes focus and clicks between us and the add-in's show. */
export function useScenes(): void {
  const { state, dispatch } = useStore()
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

  /** The show was last asked to take the keyboard, or to do without. */
  let asked: boolean | undefined

  function activateAddin(active: boolean): void {
    if (state.activated) return
    asked = active
    activate(active)
  }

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

  // A scene that came before the add-in's answer: the show has taken the keyboard only now, or still lacks it.
  watch(
    () => state.activated,
    isWaiting => {
      const showInFront = state.scene === Scene.ADDINSCREENING
      if (isWaiting || showInFront === asked || state.addinStatus !== AddinStatusMap.SCREENING) return
      activateAddin(showInFront)
      bridge.send('toggle-win-focus', { focus: !showInFront })
    },
  )
}
