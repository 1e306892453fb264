import { readFileSync } from 'node:fs'
import { PNG } from 'pngjs'

const size = 48

/** The picture of that size in an .ico file, as the property _NET_WM_ICON has it. */
export function readIcon(file: string): number[] {
  const icon = readFileSync(file)
  for (let entry = 6; entry < 6 + 16 * icon.readUInt16LE(4); entry += 16) {
    if (icon[entry] !== size) continue
    const start = icon.readUInt32LE(entry + 12)
    const { data, width, height } = PNG.sync.read(icon.subarray(start, start + icon.readUInt32LE(entry + 8)))
    const colors = Array.from({ length: width * height }, (_, index) => {
      const rgba = data.readUInt32BE(index * 4)
      return ((rgba >>> 8) | (rgba << 24)) >>> 0
    })
    return [width, height, ...colors]
  }
  return []
}
