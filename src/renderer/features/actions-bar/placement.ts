export interface Point {
  x: number
  y: number
}

export interface Size {
  width: number
  height: number
}

/** The edge that the bar is near; its menus open towards the other one. */
export type BarPosition = 'top' | 'bottom'

/** The height that the bar and a menu above it need. */
const menuSpace = 280

/** Limits the offset of a bar that is docked at the bottom centre, so that all of it stays in the window. */
export function clampOffset({ x, y }: Point, bar: Size, window: Size): Point {
  const sideways = Math.max(0, Math.floor((window.width - bar.width) / 2))
  const upwards = Math.max(0, Math.floor(window.height - bar.height))
  return { x: Math.min(sideways, Math.max(-sideways, x)), y: Math.min(0, Math.max(-upwards, y)) }
}

export const positionOf = ({ y }: Point, window: Size): BarPosition =>
  window.height + y < menuSpace ? 'top' : 'bottom'
