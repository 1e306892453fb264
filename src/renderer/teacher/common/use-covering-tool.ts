import { bridge } from '@/renderer/common/bridge'
import { useStore } from '@/store'
import { computed, onScopeDispose, ref } from 'vue'

/** A screenshot or a pointer tool is in use, whose window covers this one. */
export function useCoveringTool() {
  const { state } = useStore()
  const takesScreenshot = ref(false)
  onScopeDispose(bridge.on('screenshot-open', () => (takesScreenshot.value = true)))
  onScopeDispose(bridge.on('screenshot-close', () => (takesScreenshot.value = false)))
  return computed(() => takesScreenshot.value || state.laster.enable)
}
