import { useEventListener, useThrottleFn, useTimeoutFn } from '@vueuse/core'

const period = 50

/** At most one call in 50 ms: the first of a burst at once, the last at the end of the period. */
export function useThrottledMove(update: (event: MouseEvent) => void): (event: MouseEvent) => void {
  const throttled = useThrottleFn(update, period, true)
  return event => {
    event.preventDefault()
    void throttled(event)
  }
}

/** A burst of wheel events makes one step, in the direction of its last event. */
export function useWheelStep(step: (isUp: boolean) => void): void {
  const { start } = useTimeoutFn(step, period, { immediate: false })
  useEventListener('wheel', ({ deltaY }) => deltaY && start(deltaY < 0), { passive: true })
}
