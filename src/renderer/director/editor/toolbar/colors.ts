import { hexToRgba } from '@/renderer/common/common-utils'

export const swatches = [
  ...['#000000', '#666666', '#AEB5C0', '#FFFFFF', '#08479C', '#5096F5', '#50CCF5', '#6906AE'],
  ...['#7A42DF', '#D642DF', '#E74242', '#FF75AF', '#F38048', '#F6DF38', '#BEF010', '#08BC72'],
]

/** Channels from 0 to 255, and the opacity as a percentage. */
export interface Channels {
  r: number
  g: number
  b: number
  alpha: number
}

const pair = (byte: number) => Math.round(byte).toString(16).padStart(2, '0')

export function RGBAToHexA({ r, g, b, alpha }: Channels): string {
  return `#${[r, g, b, (alpha * 255) / 100].map(pair).join('')}`
}

/** A colour without an opacity of its own keeps `alpha`. Undefined if it is not a hexadecimal colour. */
export function hexToRGBA(color: string, alpha: number): Channels | undefined {
  if (!/^#?([\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i.test(color)) return undefined
  const [r, g, b, opacity] = hexToRgba(color)
  return { r, g, b, alpha: opacity === '' ? alpha : opacity }
}

/** Stored HTML brings colours back as `rgb()` or `rgba()`. Any other notation is returned as it is. */
export function toHex(color: string): string {
  if (!/^rgba?\(/.test(color)) return color
  const [r = 0, g = 0, b = 0, opacity] = color.match(/[\d.]+/g)?.map(Number) ?? []
  const hex = RGBAToHexA({ r, g, b, alpha: (opacity ?? 1) * 100 })
  return opacity === undefined ? hex.slice(0, 7).toUpperCase() : hex
}
