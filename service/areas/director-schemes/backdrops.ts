/** The templates' backgrounds, as SVG content of 1920 by 1080. Filters would make every repaint slow. */

const times = (count: number, draw: (step: number) => string) =>
  Array.from({ length: count }, (_, step) => draw(step)).join('')

/**
 * `x1` and `y1` are left at their default of 0, so the colours run from the top left corner to the
 * bottom right. The id is fixed, so a picture can hold just one wash.
 */
const wash = (from: string, to: string) =>
  `<linearGradient id="wash" x2="1" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient>` +
  '<rect width="1920" height="1080" fill="url(#wash)"/>'

/**
 * The centre makes the gradient's id, so two glows in one picture need different centres.
 */
function glow(x: number, y: number, radius: number, colour: string, opacity: number): string {
  const id = `glow-${x}-${y}`
  return (
    `<radialGradient id="${id}"><stop stop-color="${colour}" stop-opacity="${opacity}"/>` +
    `<stop offset="1" stop-color="${colour}" stop-opacity="0"/></radialGradient>` +
    `<circle cx="${x}" cy="${y}" r="${radius}" fill="url(#${id})"/>`
  )
}

/** A ribbon of thin lines along the foot of the slide. */
const ribbon = (colour: string) =>
  times(
    14,
    step =>
      `<path d="M0 ${860 + step * 17}C480 ${1140 - step * 9} 1180 ${1120 - step * 4} 1920 ${640 + step * 27}" ` +
      `fill="none" stroke="${colour}" stroke-width="2" opacity="${(0.34 - step * 0.02).toFixed(2)}"/>`,
  )

/**
 * Six circles about one centre, from radius 200 at opacity 0.20 out to radius 675 at 0.05.
 */
const rings = (x: number, y: number, colour: string) =>
  times(
    6,
    step =>
      `<circle cx="${x}" cy="${y}" r="${200 + step * 95}" fill="none" stroke="${colour}" stroke-width="2" ` +
      `opacity="${(0.2 - step * 0.03).toFixed(2)}"/>`,
  )

/**
 * `path` comes in open. The added piece drops from its last point to the bottom edge and runs back
 * to the left, so a path has to end at x 1920 to fill the width.
 */
const ridge = (path: string, colour: string, opacity: number) =>
  `<path d="${path}V1080H0z" fill="${colour}" opacity="${opacity}"/>`

/**
 * Later pieces cover earlier ones, so the wash comes first: its opaque rectangle would hide
 * whatever stood before it.
 */
export const night =
  wash('#0a1238', '#14246b') +
  glow(1780, 1040, 900, '#3f7bff', 0.55) +
  glow(80, 0, 800, '#6a4be0', 0.4) +
  rings(80, 0, '#b3a4ff') +
  ribbon('#7fc0ff')

export const daylight =
  wash('#fbfdff', '#dcebff') +
  glow(1840, 40, 760, '#ffd9b8', 0.6) +
  glow(60, 1080, 900, '#8fbfff', 0.55) +
  rings(1840, 40, '#f0a060') +
  ribbon('#3d84ee')

/**
 * The ridges go from back to front. They start at y 820, 930 and 1000 and grow more opaque, so a
 * nearer one covers the foot of the one behind.
 */
export const mountains =
  wash('#0a2f2c', '#12524a') +
  glow(1560, 700, 640, '#e9c77b', 0.32) +
  ridge(
    'M0 820C180 740 300 690 460 770S760 900 980 830 1300 690 1480 770 1780 800 1920 720',
    '#2a7d6e',
    0.4,
  ) +
  ridge('M0 930C220 860 420 850 640 930S1080 960 1300 880 1720 900 1920 860', '#0f453f', 0.75) +
  ridge('M0 1000C300 950 560 1040 900 1010S1560 940 1920 1010', '#082724', 0.85)
