/*
 * Checks which class a shape or paragraph gets from its effects. The first table looks at the
 * final state of each step, the second at moments within a step.
 */
import type { DeckEffect, DeckShape } from '@/shared/records/collection'
import { expect, it } from 'vitest'
import { buildOf } from './builds'

/**
 * By default an effect ends 1 + 0.5 = 1.5 s after its step begins.
 */
const effect = (EffectCategory: number, EffectClickIndex: number, more = {}): DeckEffect => ({
  EffectType: 'msoAnimEffectFade',
  EffectCategory,
  EffectClickIndex,
  TriggerDelayTime: 1,
  Duration: 0.5,
  ...more,
})
const [emphasis, entry, exit] = [1, 2, 3]
const shapeWith = (ShapeEffects: DeckEffect[]): DeckShape => ({
  Left: 0,
  Top: 0,
  Width: 1,
  Height: 1,
  ShapeEffects,
})
const second = { ParagraphEffect: true, ParagraphNumber: 2 }

// One character stands for each step. For "in, out and in again", the clicks 3, 1 and 2 are sorted
// first: hidden at 0, in at 1, out at 2, in at 3. Paragraph effects leave the whole shape alone.
it.for([
  { name: 'an entry', effects: [effect(entry, 2)], shown: '--++' },
  { name: 'an effect without category', effects: [effect(0, 1)], shown: '-+++' },
  { name: 'an exit', effects: [effect(exit, 1)], shown: '+---' },
  {
    name: 'in, out and in again',
    effects: [effect(entry, 3), effect(entry, 1), effect(exit, 2)],
    shown: '-+-+',
  },
  { name: 'an emphasis', effects: [effect(emphasis, 2)], shown: '++++' },
  { name: 'an emphasis after the exit', effects: [effect(exit, 1), effect(emphasis, 2)], shown: '+---' },
  { name: 'a shape whose paragraph enters', effects: [effect(entry, 1, second)], shown: '++++' },
  { name: 'that paragraph', effects: [effect(entry, 1, second)], paragraph: 2, shown: '-+++' },
  { name: 'another paragraph', effects: [effect(entry, 1, second)], paragraph: 1, shown: '++++' },
])('shows $name at steps 0 to 3 as $shown', ({ effects, paragraph, shown }) => {
  const classes = [0, 1, 2, 3].map(
    step => buildOf(shapeWith(effects), { step, elapsed: Infinity }, paragraph).class,
  )
  // Any other class would add no character, so the string would be too short and the test would
  // fail.
  expect(classes.map(name => ({ '': '+', tobuild: '-', hidden: '-' })[name]).join('')).toBe(shown)
})

// The table maps a fade to "fadeOut", which an entry turns into "fadeIn". An exit is still playing
// at 1.4 s and hidden from 1.5 s on, its exact end.
it.for([
  [effect(entry, 1), 0, 'animated fadeIn builded'],
  [effect(entry, 1, { EffectType: 'msoAnimEffectFly' }), 0, 'animated tinDownIn builded'],
  [effect(emphasis, 1, { EffectType: 'unknown' }), 0, 'animated fadeIn'],
  [effect(exit, 1), 1.4, 'animated fadeOut leaving'],
  [effect(exit, 1), 1.5, 'hidden'],
] as const)('plays %o, after %d s, as "%s"', ([one, elapsed, expected]) => {
  expect(buildOf(shapeWith([one]), { step: 1, elapsed }).class).toBe(expected)
})
