import { bridge } from '@/renderer/common/bridge'
import { isForSomethingElse, isTyping } from '@/renderer/features/presenter/control-keys'
import { currentSource } from '@/renderer/features/slides/presentation-source'
import { closeTopmost, hasOpenLayer, useEscape } from '@/renderer/ui/use-escape'
import { useStore } from '@/store'
import { useEventListener, useWindowFocus } from '@vueuse/core'
import { computed, onScopeDispose, ref, watch } from 'vue'
import { useRoute } from 'vue-router'

/**
 * What Escape does in a lesson: it closes what was opened last, and ends the show once nothing is open.
 *
 * While the page has the focus, its dialogs, lists and input methods get the key first. During a show the focus is often
 * elsewhere. Then the main process takes the key from whatever has it, except for another of our windows, and hands it on.
 */
export function useEscapeKey(): void {
  const { state } = useStore()
  const route = useRoute()
  /** Also false while an embedded page has the focus, which keeps its keys to itself. */
  const hasFocus = useWindowFocus()

  const isVideoFull = ref(false)
  useEventListener(document, 'fullscreenchange', () => {
    isVideoFull.value = document.fullscreenElement !== null
  })
  useEscape(
    () => void document.exitFullscreen(),
    () => isVideoFull.value,
  )

  const isCovered = computed(() => hasOpenLayer.value || route.name !== 'teacher')
  const runsShow = computed(() => state.visibleAddin || (state.fullscreen && currentSource() !== undefined))
  /** PowerPoint's own show has uses for the key, such as putting the pen away. */
  const isTaken = computed(
    () => !hasFocus.value && runsShow.value && (isCovered.value || !state.visibleAddin),
  )
  const hold = (isWanted: boolean) =>
    bridge.send(isWanted ? 'fullscreen-register-esc' : 'fullscreen-unregister-esc')
  watch(isTaken, hold, { immediate: true })
  onScopeDispose(() => hold(false))

  function press(): void {
    if (isCovered.value) closeTopmost()
    else if (runsShow.value) currentSource()?.endshow()
  }

  onScopeDispose(bridge.on('endshow', press))
  // With something open, the page has dealt with the key already.
  useEventListener(document, 'keydown', event => {
    if (event.key === 'Escape' && !event.repeat && !isTyping(event) && !isForSomethingElse(event)) press()
  })
}
