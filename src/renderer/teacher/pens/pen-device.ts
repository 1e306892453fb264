import { bridge } from '@/renderer/common/bridge'
import { useTimers } from '@/renderer/common/use-timers'
import { onScopeDispose, ref } from 'vue'

const retryDelay = 5000

/** The deployment names no pen SDK, or it has not started. */
export const isPenDeviceMissing = ref(false)

/** Runs the pens' device. The teacher may plug it in only after the lesson has begun. */
export function usePenDevice(): void {
  const { after } = useTimers()

  async function start(): Promise<void> {
    const state = await bridge.invoke('start-digital-pens').catch(error => {
      console.error('start-digital-pens:', error)
      return 'no-sdk' as const
    })
    isPenDeviceMissing.value = state !== 'started'
    if (state === 'no-device') after(retryDelay, () => void start())
  }
  void start()
  onScopeDispose(() => {
    bridge.send('stop-digital-pens')
    isPenDeviceMissing.value = false
  })
}
