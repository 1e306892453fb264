/*
 * Draws a bar chart by writing colors straight into a PNG's pixel buffer. The background is filled
 * first, then the bars, and the base line goes on last.
 */
import { PNG } from 'pngjs'

const colors = [0x5096f5, 0x08bc72, 0xfea300, 0xf84f41]
const [width, height, margin] = [480, 240, 24]

/** A bar for each value. */
export function drawChart(values: number[]): Buffer {
  const picture = new PNG({ width, height })
  picture.data.fill(0xff)
  const slot = (width - 2 * margin) / values.length
  // The 1 prevents a division by zero when the values are all 0.
  const highest = Math.max(...values, 1)
  values.forEach((value, index) => {
    const bar = Math.round((value / highest) * (height - 2 * margin))
    const left = Math.round(margin + slot * (index + 0.2))
    fill(picture, left, height - margin - bar, Math.round(slot * 0.6), bar, colors[index % colors.length]!)
  })
  fill(picture, margin, height - margin, width - 2 * margin, 2, 0x999999)
  return PNG.sync.write(picture)
}

/**
 * Writes three of a pixel's four bytes; alpha keeps the 255 of the background.
 */
function fill({ data }: PNG, left: number, top: number, across: number, down: number, color: number): void {
  for (let y = top; y < top + down; y++) {
    for (let x = left; x < left + across; x++) data.writeUIntBE(color, (y * width + x) * 4, 3)
  }
}
