/*
 * Draws a handwritten-looking graph as SVG, with the wave's shape, ink and jitter taken from a
 * seeded `Dice`.
 */
import { Dice } from '../simulated-class/dice'

/** A page from a student's notebook: a damped wave on squared paper, different for each seed. */
export function sketch(seed: number): string {
  const dice = new Dice(seed)
  const period = dice.between([25, 60])
  const decay = dice.between([300, 1500])
  const ink = dice.pick(['#1d3f8f', '#222a35', '#a8322d'])
  // 130 points, 5 apart, run from 80 to 725 across the page and so end before the axis does at
  // 760.
  const points = Array.from({ length: 130 }, (_none, n) => {
    const x = n * 5
    // A full wave is 2π times `period`, about 157 to 377 wide. The jitter of up to 1.5 makes the
    // line look drawn by hand.
    const y = 170 * Math.exp(-x / decay) * Math.cos(x / period) + dice.between([-1.5, 1.5])
    // SVG counts downwards, so the height is taken from the axis at 300: a crest of 170 lands at
    // 130, below the formula.
    return `${80 + x},${Math.round(300 - y)}`
  })
  return `<svg xmlns="http://www.w3.org/2000/svg" width="800" height="600" viewBox="0 0 800 600">
    <pattern id="grid" width="40" height="40" patternUnits="userSpaceOnUse">
      <path d="M40 0H0V40" fill="none" stroke="#cfdcea"/>
    </pattern>
    <rect width="800" height="600" fill="#fdfbf3"/><rect width="800" height="600" fill="url(#grid)"/>
    <g fill="none" stroke="${ink}" stroke-width="4" stroke-linecap="round" stroke-linejoin="round">
      <path d="M80 520V70l-10 20m10-20l10 20M60 300H760l-20-10m20 10l-20 10" stroke-width="2"/>
      <polyline points="${points.join(' ')}"/>
    </g>
    <text x="400" y="100" fill="${ink}" font-family="serif" font-size="44" font-style="italic">x = A cos(ωt + φ)</text>
  </svg>`
}
