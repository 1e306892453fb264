/** Speeds of danmu, in the order in which the slider has them. */
export const gears = [0.065, 0.095, 0.115] as const
export type Gear = (typeof gears)[number]

export const mediumGear = 1

/** The gear that a speed means; another speed counts as medium. */
export function gearOf(speed: number | undefined): number {
  const gear = gears.findIndex(each => each === speed)
  return gear < 0 ? mediumGear : gear
}

/** The gear that the cursor snaps to when it is let go at this part of the track. */
export function gearAt(position: number): number {
  const rounded = Math.round(position * 100) / 100
  return rounded < 0.2 ? 0 : rounded < 0.8 ? 1 : 2
}
