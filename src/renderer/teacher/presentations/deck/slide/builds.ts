/** What a shape or a paragraph looks like at a build step. It depends on the step alone, not on the way there. */
import type { DeckEffect, DeckShape } from '@/shared/records/collection'
import type { CSSProperties } from 'vue'

const shapesEffectCategory = { emphasis: 1, entry: 2, exit: 3 }

/** Any other type plays "fadeIn". */
const shapesEffectType: Record<string, string> = {
  msoAnimEffectFade: 'fadeOut',
  msoAnimEffectFly: 'tinDownIn',
  msoAnimEffectAscend: 'fadeInUp',
  msoAnimEffectSplit: 'vanishIn',
  msoAnimEffectWipe: 'flash',
  msoAnimEffectCircle: 'vanishIn',
  msoAnimEffectRandomBars: 'slideInDown',
  msoAnimEffectGrowAndTurn: 'flipInX',
  msoAnimEffectFadedZoom: 'zoomIn',
  msoAnimEffectFadedSwivel: 'rotateIn',
  msoAnimEffectBounce: 'bounceIn',
  msoAnimEffectFlashBulb: 'pulse',
  msoAnimEffectFlicker: 'pulse',
  msoAnimEffectTeeter: 'shake',
  msoAnimEffectSpin: 'rotateIn',
  msoAnimEffectGrowShrink: 'zoomIn',
  msoAnimEffectLighten: 'fadeOut',
}

export interface BuildTime {
  step: number
  /** Seconds since the step began; `Infinity` gives its final state without animations. */
  elapsed: number
}

export interface Build {
  /** Changes with each new effect. As the element's key, it restarts an animation of the same name. */
  key: number
  class: string
  style?: CSSProperties
}

export const clickOf = (effect: DeckEffect) => effect.EffectClickIndex ?? 0
export const endOf = (effect: DeckEffect) => (effect.TriggerDelayTime ?? 0) + (effect.Duration ?? 0)
export const isExit = (effect?: DeckEffect) => effect?.EffectCategory === shapesEffectCategory.exit
const isEmphasis = (effect: DeckEffect) => effect.EffectCategory === shapesEffectCategory.emphasis

/** `paragraph` counts from 1; without it the target is the whole shape. */
export function buildOf(shape: DeckShape, { step, elapsed }: BuildTime, paragraph?: number): Build {
  const effects = (shape.ShapeEffects ?? [])
    .filter(effect => (effect.ParagraphEffect ? effect.ParagraphNumber === (paragraph ?? 0) : !paragraph))
    .sort((one, other) => clickOf(one) - clickOf(other))
  const past = effects.filter(effect => clickOf(effect) <= step)
  const key = past.length

  // An emphasis neither shows nor hides its target.
  const last = past.findLast(effect => !isEmphasis(effect))
  const first = effects.find(effect => !isEmphasis(effect))
  if (!last && first && !isExit(first)) return { key, class: 'tobuild' }
  if (last && isExit(last) && (clickOf(last) < step || elapsed >= endOf(last)))
    return { key, class: 'hidden' }

  const playing = last && clickOf(last) === step ? last : past.at(-1)
  if (!playing || clickOf(playing) < step || elapsed === Infinity) return { key, class: '' }
  const { TriggerDelayTime = 0, Duration = 0 } = playing
  const style = { animationDelay: `${TriggerDelayTime}s`, animationDuration: `${Duration}s` }
  return { key, class: `animated ${animationClasses(playing)}`, style }
}

function animationClasses(effect: DeckEffect): string {
  const name = shapesEffectType[effect.EffectType] ?? 'fadeIn'
  if (isEmphasis(effect)) return name
  if (isExit(effect)) return `${name} leaving`
  return `${name === 'fadeOut' ? 'fadeIn' : name} builded`
}
