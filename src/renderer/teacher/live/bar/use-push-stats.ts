import { bridge } from '@/renderer/common/bridge'
import { eventBus } from '@/renderer/common/event-bus'
import type { PushStats } from '@/shared/live-engine'
import { useStore } from '@/store'
import { useIntervalFn } from '@vueuse/core'
import { ref, type Ref } from 'vue'

/** Keeps the running live's figures in the store. Returns its running time in seconds. */
export function usePushStats(): Ref<number> {
  const { dispatch } = useStore()
  const liveDuration = ref(0)
  // The engine reports only every few seconds.
  const tick = useIntervalFn(() => liveDuration.value++, 1000)
  let hasUnloadHook = false

  function checkLoad({ cpu_total_usage: cpu, memory_total_usage: memory }: PushStats): void {
    if (cpu > 85 || memory > 85) console.log('CPU or memory is too high CPU:', cpu, 'memory:', memory)
    // On a saturated Windows machine the global input hook makes the pointer lag.
    if (cpu > 99 && bridge.platform === 'win32' && !hasUnloadHook) {
      bridge.send('unload-hook')
      hasUnloadHook = true
    }
  }

  function handleStats(stats: PushStats): void {
    const CPU = Math.min(Number(stats.cpu_app_usage) || 0, 100)
    dispatch('live/setLiveParams', { CPU, bitrate: stats.tx_kbitrate, frameRate: stats.tx_frame_rate })
    liveDuration.value = stats.duration
    tick.resume()
    checkLoad(stats)
  }

  eventBus.handle('LIVE_SETTING', {
    NetworkQuality: ({ quality }) => dispatch('live/setLiveParams', { networkQuality: quality }),
    PushStats: ({ stats }) => handleStats(stats),
  })

  return liveDuration
}
