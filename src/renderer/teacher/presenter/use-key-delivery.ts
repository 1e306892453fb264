import { useOpenPage } from '@/renderer/features/lesson/use-open-page'
import { isForControl, isForSomethingElse } from '@/renderer/features/presenter/control-keys'
import { keyHosts, type KeyHost } from '@/renderer/features/presenter/presenter-keys'
import {
  mainScenes,
  noEnterScene,
  screeningScenes,
  smallScene,
  useMainScene,
} from '@/renderer/features/presenter/scenes'
import { sceneStatusMap as Scene } from '@/shared/constants'
import { useStore } from '@/store'
import { useEventListener } from '@vueuse/core'
import { onScopeDispose, toValue } from 'vue'
import { useRouter } from 'vue-router'

/** A key code, or the name of a remote's gesture. */
type Key = number | string

const enter = 13
const space = 32
/** P, Page Up, Left, Up */
const prevKeys: Key[] = [80, 33, 37, 38]
/** Space, N, Page Down, Right, Down */
const nextKeys: Key[] = [32, 78, 34, 39, 40]
const upDownCode = [...prevKeys, ...nextKeys]

/** Hands each key of the keyboard, the remote or the light-sensing board to exactly one host. */
export function useKeyDelivery(): void {
  const { state, dispatch, subscribe } = useStore()
  const { mainScene, handleSetMainPage } = useMainScene()
  const router = useRouter()
  const openPage = useOpenPage()

  function hostFor(key: Key): KeyHost | undefined {
    const { scene } = state
    if (scene === Scene.DEFAULT || scene === Scene.UNLOCKPROBLEMFROMMOUSE) return undefined
    const isOverShow = state.isSmallWindow && smallScene.has(scene) && screeningScenes.has(mainScene.value)
    const target = isOverShow && upDownCode.includes(key) ? mainScene.value : scene
    return keyHosts().find(host => toValue(host.currScene) === target)
  }

  function handleKeyCode(key: Key, host: KeyHost): void {
    if (prevKeys.includes(key)) host.prev?.()
    else if (nextKeys.includes(key) || (key === enter && noEnterScene.has(state.scene))) host.next?.()
    else if (key === enter || key === 'confirm') host.handlePresenterConfirm?.()
    else if (key === 'longTapUp' && host.handleBack) host.handleBack()
    else if (key === 'longTapDown') toggleThumbnails(host)
    else if (key === 'longTapConfirm' && state.scene === Scene.QR && !state.visiblePresenter) {
      dispatch('setVisiblePresenter', true)
      dispatch('setFocusOrder', 2)
    } else if (key === 'longTapConfirm' || key === 'longTapUp') handleLongTapConfirm(host)
  }

  function toggleThumbnails(host: KeyHost): void {
    const { name } = router.currentRoute.value
    if (name === 'teacher') openPage({ name: 'thumbnail' })
    else if (name === 'thumbnail') host.handleClosed?.()
  }

  function handleLongTapConfirm(host: KeyHost): void {
    if (screeningScenes.has(state.scene)) {
      dispatch('setMenuVisible', true)
      dispatch('setVisiblePresenter', true)
      dispatch('setScene', Scene.MENU)
    } else if (state.menuVisible) {
      dispatch('setMenuVisible', false)
      handleSetMainPage()
    } else if (!mainScenes.has(state.scene)) host.handleClosed?.()
  }

  // Not a watcher: it would miss the first of two keys in one tick.
  onScopeDispose(
    subscribe(({ type, payload: key }) => {
      if (type !== 'setKeyCode' || !key) return
      dispatch('setKeyCode', null)
      const host = hostFor(key)
      if (host) handleKeyCode(key, host)
    }),
  )

  // A player's own sliders would keep all keys to themselves.
  const leaveSlider = ({ target }: Event) =>
    target === document.activeElement && (target as HTMLElement).focus()
  useEventListener(document, ['seeking', 'volumechange'], leaveSlider, { capture: true })

  /** Tab has moved the focus since the last click. A clicked button keeps the focus as well, but needs no keys. */
  let isTabbing = false
  useEventListener(document, 'pointerdown', () => (isTabbing = false), { capture: true })

  useEventListener(document, 'keydown', function mapKeyCode(event) {
    const key = event.keyCode
    if (event.key === 'Tab') isTabbing = true
    if (isForSomethingElse(event) || isForControl(event)) return
    if (isTabbing && [enter, space].includes(key) && (event.target as Element).matches('a, button, input'))
      return
    // Otherwise the key would also scroll a list, or press the button that was clicked last.
    if ((key === enter || upDownCode.includes(key)) && hostFor(key)) event.preventDefault()
    dispatch('setKeyCode', key)
  })
}
