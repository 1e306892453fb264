/**
 * Draws a function graph as SVG text from a number alone, so the same address gives the same
 * picture each time. The number picks curve, paper and ink separately; the curve is then sampled
 * into a polyline.
 */
const curves: [label: string, y: (x: number) => number][] = [
  ['y = sin x', Math.sin],
  ['y = x² / 4 − 2', x => (x * x) / 4 - 2],
  ['y = 3 sin x / x', x => (x ? (3 * Math.sin(x)) / x : 3)],
  ['y = x³ / 12 − x', x => x ** 3 / 12 - x],
  ['y = 2 arctan x', x => 2 * Math.atan(x)],
]
const inks = ['#2f6fdd', '#e0503c', '#149a6b', '#8a4fd8']
const papers = ['#fffaf0', '#f3f8ff', '#f5fbf3']

/** A graph on squared paper, for the posts of simulated students. */
export function sketch(n: number): string {
  // Takes the remainder by each list's length. For n = 7 that is curve 2, ink 3 and paper 1. The
  // lengths 5, 4 and 3 share no factor, so 0 to 59 give 60 different pictures.
  const pick = <Item>(items: Item[]) => items[Math.abs(Math.trunc(n)) % items.length]!
  const [label, y] = pick(curves)
  // x runs from -6 to 6 in steps of 0.1, at 90 pixels a unit around (600, 450). SVG's y grows
  // downwards, hence the minus: the point (2, -1) lands on 780,540.
  const points = Array.from({ length: 121 }, (_, step) => (step - 60) / 10)
    .map(x => `${Math.round(600 + x * 90)},${Math.round(450 - y(x) * 90)}`)
    .join(' ')
  return `<svg xmlns="http://www.w3.org/2000/svg" width="1200" height="900" viewBox="0 0 1200 900">
<pattern id="grid" width="50" height="50" patternUnits="userSpaceOnUse"><path d="M50 0H0V50" fill="none" stroke="#0002"/></pattern>
<rect width="1200" height="900" fill="${pick(papers)}"/><rect width="1200" height="900" fill="url(#grid)"/>
<path d="M40 450H1160M600 40V860" stroke="#444" stroke-width="4"/>
<polyline points="${points}" fill="none" stroke="${pick(inks)}" stroke-width="9" stroke-linejoin="round"/>
<text x="80" y="220" font-family="serif" font-size="64" font-style="italic" fill="${pick(inks)}">${label}</text></svg>`
}
