/** The crop rectangle's arithmetic, in CSS pixels of a window that covers its display. */
import { clamp } from '@vueuse/core'

export interface Point {
  x: number
  y: number
}

export interface Size {
  width: number
  height: number
}

export interface Rect extends Size {
  left: number
  top: number
}

export const directions = [
  'north-west',
  'north',
  'north-east',
  'east',
  'south-east',
  'south',
  'south-west',
  'west',
] as const
export type Direction = (typeof directions)[number]

/** The rectangle between two points. The pointer may have gone on to another display. */
export function spanned(start: Point, pointer: Point, display: Size): Rect {
  const x = clamp(pointer.x, 0, display.width)
  const y = clamp(pointer.y, 0, display.height)
  return {
    left: Math.min(start.x, x),
    top: Math.min(start.y, y),
    width: Math.abs(x - start.x),
    height: Math.abs(y - start.y),
  }
}

export const moved = (rect: Rect, { x, y }: Point): Rect => ({
  ...rect,
  left: rect.left + x,
  top: rect.top + y,
})

/** Moves the edges that the direction names, without limits. */
export function resized({ left, top, width, height }: Rect, direction: Direction, { x, y }: Point): Rect {
  const west = direction.includes('west') ? x : 0
  const east = direction.includes('east') ? x : 0
  const north = direction.includes('north') ? y : 0
  const south = direction.includes('south') ? y : 0
  return { left: left + west, top: top + north, width: width - west + east, height: height - north + south }
}

/** Cuts off what lies beyond the display. */
export function clipped({ left, top, width, height }: Rect, display: Size): Rect {
  const corner = { left: Math.max(left, 0), top: Math.max(top, 0) }
  return {
    ...corner,
    width: Math.min(left + width, display.width) - corner.left,
    height: Math.min(top + height, display.height) - corner.top,
  }
}

/** Grows the rectangle to `minimum` and pushes it onto the display, so that the crop has no empty margin. */
export function fitted(rect: Rect, display: Size, minimum = 0): Rect {
  const width = Math.max(rect.width, minimum)
  const height = Math.max(rect.height, minimum)
  return {
    left: clamp(rect.left, 0, display.width - width),
    top: clamp(rect.top, 0, display.height - height),
    width,
    height,
  }
}

/** How far the rectangle reaches beyond the display; 0 or less if it does not. */
export const overhang = ({ left, top, width, height }: Rect, display: Size): number =>
  Math.max(-left, -top, left + width - display.width, top + height - display.height)

/** The tool bar's row and the pen's panel need this much below the rectangle. */
const roomForTools = 90

/**
 * The tool bar's top-left corner, relative to the rectangle: below it and right-aligned, or inside its top if there
 * is no room. It stays on the display even beside a tiny rectangle in a corner.
 */
export function checkToolVisible({ left, top, width, height }: Rect, tools: Size, display: Size): Point {
  const isInside = top + height > display.height - roomForTools
  const x = width - tools.width
  return {
    x: left + x < -10 ? -left : x,
    y: isInside ? Math.min(5, display.height - 5 - tools.height - top) : height + 10,
  }
}
