import type { sceneStatusMap } from '@/shared/constants'
import { useEscape } from '@/renderer/ui/use-escape'
import { useStore } from '@/store'
import { useCurrentElement } from '@vueuse/core'
import { onMounted, onScopeDispose, toValue, type MaybeRefOrGetter } from 'vue'
import { mainScenes, useMainScene } from './scenes'

/** A page or panel that takes the keyboard and the presenter remote while the store's scene is its own. */
export interface KeyHost {
  currScene: MaybeRefOrGetter<sceneStatusMap>
  prev?: () => unknown
  next?: () => unknown
  /** Enter, or the remote's confirm button. By default the element with the classes "J_order active" is clicked. */
  handlePresenterConfirm?: () => unknown
  /** Long press of up. By default the same as a long press of confirm. */
  handleBack?: () => unknown
  /** Long press of confirm: closes the page. */
  handleClosed?: () => unknown
}

const hosts = new Set<KeyHost>()

/** The hosts in the order of their creation. */
export const keyHosts = (): KeyHost[] => [...hosts]

/**
 * Makes the calling component a host until it unmounts. Its scene is set when it mounts, unless that is one of the
 * lesson page's main scenes, which follow from the store, or `setsScene` is false.
 */
export function usePresenterKeys(options: KeyHost, { setsScene = true } = {}) {
  const { dispatch } = useStore()
  const element = useCurrentElement()

  function clickFocused(): void {
    // A component with several roots has only a text node as its element.
    const root = element.value instanceof Element ? element.value : document
    root.querySelector<HTMLElement>('.J_order.active')?.click()
  }

  const host = { handlePresenterConfirm: clickFocused, ...options }
  hosts.add(host)
  onScopeDispose(() => hosts.delete(host))
  onMounted(() => {
    const scene = toValue(host.currScene)
    if (setsScene && !mainScenes.has(scene)) dispatch('setScene', scene)
  })
  const leave = host.handleBack ?? host.handleClosed
  if (leave) useEscape(leave)

  return { clickFocused, handleSetMainPage: useMainScene().handleSetMainPage }
}
