import { bridge } from '@/renderer/common/bridge'
import { onScopeDispose } from 'vue'

/** For the question window's pages without a task: the window need not wait before it closes. */
export function useIdlePage(): void {
  onScopeDispose(bridge.on('ai-problems-stop-tasks', () => bridge.send('ai-problems-stopped')))
}
