/*
 * Works out which of DirectorFonts this computer can show, by drawing one letter in each font and
 * comparing its pixels with those of the fallback. The list is computed once, when the module
 * loads, so a font installed later is missing until the next load.
 */
import { DirectorFonts } from '@/shared/director-constants'

const fallback = 'Arial'
const size = 100

function drawLetter(context: CanvasRenderingContext2D, family: string): string {
  context.clearRect(0, 0, size, size)
  context.font = `${size}px ${family}`
  context.fillText('a', size / 2, size / 2)
  return context.getImageData(0, 0, size, size).data.filter(Boolean).join()
}

/** A font that is not installed draws the same pixels as its fallback. */
export function isFontAvailable(name: string): boolean {
  // Compared with itself, the fallback would draw equal pixels and count as not installed.
  if (name.toLowerCase() === fallback.toLowerCase()) return true
  const context = Object.assign(document.createElement('canvas'), { width: size, height: size }).getContext(
    '2d',
    {
      willReadFrequently: true,
    },
  )
  if (!context) return false
  Object.assign(context, { textAlign: 'center', textBaseline: 'middle', fillStyle: 'black' })
  return drawLetter(context, `"${name}", ${fallback}`) !== drawLetter(context, fallback)
}

export const availableFonts = DirectorFonts.filter(({ value }) => isFontAvailable(value))
