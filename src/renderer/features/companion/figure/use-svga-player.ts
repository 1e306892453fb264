import { onScopeDispose, type Ref } from 'vue'
import { figureAnimations, keyframesOf, type FigureAnimationName } from './animations'

/** Plays the figure's animations, one at a time. Between them nothing runs. */
export function useSVGAPlayer(root: Readonly<Ref<Element | null>>) {
  let running: Animation[] = []

  function clear(): void {
    running.forEach(animation => animation.cancel())
    running = []
  }
  onScopeDispose(clear)

  /** Plays it once, from its first frame. The figure then stands as it is drawn. */
  function play(name: FigureAnimationName): void {
    clear()
    const { duration, parts } = figureAnimations[name]
    running = Object.entries(parts).flatMap(
      ([part, steps]) =>
        root.value?.querySelector(`[data-part='${part}']`)?.animate(keyframesOf(steps), duration) ?? [],
    )
  }

  return { play, clear }
}
