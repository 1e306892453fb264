import type { Box } from '@/shared/records/problem'

interface Size {
  width: number
  height: number
}

/** In pixels: the wrapper on the display, and the button inside the wrapper. */
interface Geometry {
  wrapper: Omit<Box, 'height'>
  button: Box
}

const scaled = ({ left, top, width, height }: Box, scale: number): Box => ({
  left: left * scale,
  top: top * scale,
  width: width * scale,
  height: height * scale,
})

const isWider = (display: Size, slide: Size) => display.width / display.height > slide.width / slide.height

/** The wrapper is the slide's area. A problem without a submit box gets one near the bottom right corner. */
export function macGeometry(display: Size, slide: Size, submit?: Box): Geometry {
  const scale = isWider(display, slide) ? display.height / slide.height : display.width / slide.width
  const box = submit ?? { left: slide.width - 130, top: slide.height - 62, width: 120, height: 32 }
  const width = slide.width * scale
  return {
    wrapper: { left: (display.width - width) / 2, top: (display.height - slide.height * scale) / 2, width },
    button: scaled(box, scale),
  }
}

const unknownBox: Box = { left: NaN, top: NaN, width: NaN, height: NaN }

/** The wrapper reaches from the display's left edge to the slide's right edge. Unknown sizes are NaN. */
export function windowsGeometry(
  display: Size,
  slide: Size,
  submit = unknownBox,
  fallbackTop = 450,
): Geometry {
  const fillsHeight = slide.width < slide.height || isWider(display, slide)
  const scale = fillsHeight ? display.height / slide.height : display.width / slide.width
  const margin = fillsHeight ? (display.width - slide.width * scale) / 2 : 0
  const gap = fillsHeight ? 0 : Math.abs(display.height - slide.height * scale) / 2
  const { left, top, width, height } = scaled(submit, scale)
  return {
    wrapper: { left: 0, top: gap || 0, width: display.width - margin },
    button: {
      left: margin + left || (fillsHeight ? 800 : 720),
      top: top || (fillsHeight ? 700 : fallbackTop),
      width: width || 160,
      height: height || 40,
    },
  }
}
