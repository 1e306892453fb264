/** How wheel and pinch change the spotlight and the lens. A step beyond its limit changes nothing. */

const holeStep = 20

/** The wheel and the pinch have limits of their own. Each checks only the one that it moves towards. */
const holeLimits = { wheel: { min: 100, max: 500 }, pinch: { min: 200, max: 1500 } }

export function nextDiameter(diameter: number, input: keyof typeof holeLimits, grows: boolean): number {
  const { min, max } = holeLimits[input]
  if (grows) return diameter + holeStep < max ? diameter + holeStep : diameter
  return diameter - holeStep > min ? diameter - holeStep : diameter
}

/** The wheel gives the whole zooms from 1 to 4. */
export function nextZoom(zoom: number, grows: boolean): number {
  const whole = Math.trunc(zoom)
  if (grows) return whole + 1 < 5 ? whole + 1 : zoom
  return whole > 1 ? whole - 1 : zoom
}
