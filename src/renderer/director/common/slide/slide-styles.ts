import { VIEWPORT_SIZE } from '@/shared/director-constants'
import type { DirectorBackground, DirectorShape } from '@/shared/records/director'
import type { ReadOnly } from '@/store'
import type { CSSProperties } from 'vue'

export type ShapeInfo = ReadOnly<DirectorShape>

export const defaultFonts = '"PingFang SC", "Helvetica Neue", "Microsoft YaHei", sans-serif'

/** The box of 1920 units that holds a slide's shapes, scaled about its top left corner. */
export const canvasStyle = (scale: number, ratio: number): CSSProperties => ({
  width: `${VIEWPORT_SIZE}px`,
  height: `${VIEWPORT_SIZE * ratio}px`,
  transform: `scale(${scale})`,
  transformOrigin: '0 0',
  textAlign: 'center',
})

export const placeStyle = ({ left, top, width, height }: ShapeInfo): CSSProperties => ({
  position: 'absolute',
  left: `${left}px`,
  top: `${top}px`,
  width: `${width}px`,
  height: `${height}px`,
})

/** A scheme may name a font that this computer lacks; the interface's own then takes its place. */
export const fontFamily = (name?: string): string | undefined => name && `${name}, var(--font-family)`

/** Fill, text colour, font, outline and corners. */
export function paintStyle(shape: ShapeInfo): CSSProperties {
  const { outline, radius, border } = shape
  const line = outline && `${outline.width}px ${outline.style} ${outline.color}`
  return {
    boxSizing: 'border-box',
    backgroundColor: shape.fill,
    color: shape.defaultColor,
    fontFamily: fontFamily(shape.defaultFontName),
    borderTop: border?.top ?? line,
    borderRight: border?.right ?? line,
    borderBottom: border?.bottom ?? line,
    borderLeft: border?.left ?? line,
    borderRadius: radius?.map(corner => `${corner}px`).join(' '),
  }
}

/** The box of a text is as tall as its lines. On air they break and stand as in the editor. */
export const textStyle = ({ lineHeight = 1.4 }: ShapeInfo): CSSProperties => ({
  height: 'auto',
  padding: '5px 3px',
  fontSize: '20px',
  lineHeight,
})

export function backgroundStyle(background?: Readonly<DirectorBackground>): CSSProperties {
  if (background?.type === 'solid') return { backgroundColor: background.color }
  if (background?.type !== 'image' || !background.image) return { backgroundColor: '#fff' }
  const isTiled = background.imageSize === 'repeat'
  return {
    backgroundImage: `url(${JSON.stringify(background.image)})`,
    backgroundPosition: 'center',
    backgroundRepeat: isTiled ? 'repeat' : 'no-repeat',
    backgroundSize: isTiled ? 'contain' : background.imageSize || 'cover',
  }
}
