import { onScopeDispose, type Ref } from 'vue'
import {
  AnimationList,
  keyframesOf,
  type FigureAnimation,
  type FigureAnimationName,
  type Step,
} from './animations'

/** Plays the figure's animations, one at a time. Between them nothing runs. */
export function useSVGAPlayer(root: Readonly<Ref<Element | null>>) {
  let running: Animation[] = []
  let timers: number[] = []

  function clear(): void {
    timers.forEach(window.clearTimeout)
    timers = []
    running.forEach(animation => animation.cancel())
    running = []
  }
  onScopeDispose(clear)

  /** Plays it once, from its first frame. The figure then stands as it is drawn. */
  function play(name: FigureAnimationName): void {
    clear()
    const { duration, isStepped, parts }: FigureAnimation = AnimationList[name]
    running = Object.entries(parts).flatMap(
      ([part, steps]) =>
        root.value?.querySelector(`[data-part='${part}']`)?.animate(keyframesOf(steps), duration) ?? [],
    )
    if (isStepped) showSteps(duration, Object.values(parts).flat())
  }

  function showSteps(duration: number, steps: readonly Step[]): void {
    const stills = running
    stills.forEach(still => still.pause())
    for (const [offset] of steps) {
      timers.push(
        window.setTimeout(
          () => stills.forEach(still => (still.currentTime = offset * duration)),
          offset * duration,
        ),
      )
    }
    timers.push(window.setTimeout(clear, duration))
  }

  return { play, clear }
}
