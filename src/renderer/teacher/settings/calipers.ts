/** Danmu speeds, in slider order. */
export const steps = [0.065, 0.095, 0.115] as const

export const mediumStep = 1

/** The slider step for a speed; an unknown speed counts as medium. */
export function stepOf(speed: number | undefined): number {
  const step = steps.findIndex(each => each === speed)
  return step < 0 ? mediumStep : step
}

/** The step that the thumb snaps to when released at this fraction of the track. */
export function stepAt(position: number): number {
  const rounded = Math.round(position * 100) / 100
  return rounded < 0.2 ? 0 : rounded < 0.8 ? 1 : 2
}
