/** Danmu speeds, in slider order. */
export const gears = [0.065, 0.095, 0.115] as const
export type Gear = (typeof gears)[number]

export const mediumGear = 1

/** The slider step for a speed; an unknown speed counts as medium. */
export function gearOf(speed: number | undefined): number {
  const gear = gears.findIndex(each => each === speed)
  return gear < 0 ? mediumGear : gear
}

/** The step that the thumb snaps to when released at this fraction of the track. */
export function gearAt(position: number): number {
  const rounded = Math.round(position * 100) / 100
  return rounded < 0.2 ? 0 : rounded < 0.8 ? 1 : 2
}
