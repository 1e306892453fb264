/** The building blocks of the built-in template's layouts. */
import { DragTips, ShapeType, USE } from './director-constants'
import type { DirectorShape } from './records/director'

/**
 * In canvas units, of which a slide is 1920 wide.
 */
export type Box = [left: number, top: number, width: number, height: number]

const defaultFontName = 'PingFang SC'
const navy = '#131D45'

const place = ([left, top, width, height]: Box) => ({ left, top, width, height })
/**
 * Leaving out the size, or passing undefined as `shareFrame` may, gives 12 on all four corners.
 */
const corners = (size = 12): DirectorShape['radius'] => [size, size, size, size]
const whiteOutline = () => ({ width: 5, color: '#fff', style: 'solid' })

/**
 * `rest` is spread last, so it overrides whatever is set before it, even the position or the whole
 * `text`. The content sits inside `text` here, while the shapes of `text()` hold it directly.
 */
function box(
  id: string,
  at: Box,
  rest: Partial<DirectorShape>,
  content = '',
  defaultColor = '#333',
): DirectorShape {
  const text = { content, defaultFontName, defaultColor, align: 'middle' } as const
  return { id, type: ShapeType.SHAPE, ...place(at), text, ...rest }
}

export function text(id: string, at: Box, content: string, rest: Partial<DirectorShape> = {}): DirectorShape {
  return { id, type: ShapeType.TEXT, ...place(at), content, defaultFontName, defaultColor: '#fff', ...rest }
}

/**
 * The content goes in as markup, unescaped, which lets the name's label bring its own span.
 */
export const paragraph = (align: 'left' | 'center', style: string, content: string): string =>
  `<p style="text-align: ${align}; ${style}">${content}</p>`

export function logo(src: string): DirectorShape {
  return { id: 'logo01', type: ShapeType.IMAGE, ...place([1613, 50, 220, 69]), fill: 'transparent', src }
}

/**
 * The default applies only if the argument is missing: a caller who passes anything must add
 * `rotate` itself if it is needed.
 */
export function slideTitle(rest: Partial<DirectorShape> = { rotate: 0 }): DirectorShape {
  const content = paragraph('left', 'font-size: 60px; font-weight: bold;', '请输入研讨会标题')
  return text('title01', [60, 47, 1145, 84], content, { lineHeight: 1.4, ...rest })
}

export const divider = (): DirectorShape => box('divider1', [60, 160, 1800, 2], { fill: '#ffffff4c' })

export function shareFrame(at: Box, radius?: number): DirectorShape {
  const look = { use: USE.SCREENSHARE, fill: '#f6f7f8', radius: corners(radius) }
  return box('share01', at, look, DragTips.SCREENRDRAGTIPS)
}

export function userFrame(number: number, at: Box, fill = navy): DirectorShape {
  const look = { use: USE.USER, fill, outline: whiteOutline(), radius: corners() }
  return box(`frame0${number}`, at, look, DragTips.USERDRAGTIPS, '#fff')
}

const captions = {
  name: {
    label: '<span>姓名</span>',
    size: 36,
    style: ' font-weight: bold;',
    lineHeight: 1,
    defaultColor: '#fff',
  },
  university: { label: '学校', size: 20, style: '', lineHeight: 1, defaultColor: '#fff' },
  professional: { label: '职位', size: 20, style: '', lineHeight: 1, defaultColor: '#fff' },
  introduction: { label: '介绍', size: 20, style: '', lineHeight: 0, defaultColor: '#ffffffb2' },
}
/**
 * The first four letters of each field go into its caption's id, so they must differ between
 * fields.
 */
type Field = keyof typeof captions

/** Where a guest's shapes are, and how their captions differ from the usual. A `lineHeight` of 0 sets none. */
interface Guest extends Partial<Record<Field, Box>> {
  frame?: Box
  frameFill?: string
  panel: Box
  isTransparent?: boolean
  looks?: Partial<Record<Field, Partial<(typeof captions)[Field]>>>
}

/** A guest's frame, card panel and captions, linked by their ids. */
export function guestGroup(number: number, guest: Guest): DirectorShape[] {
  const panelId = `panel0${number}`
  const captionId = (field: Field) => `${field.slice(0, 4)}0${number}`
  // A field without a box gets neither a caption nor an entry in the panel. The order is that of
  // `captions`, not of the guest's keys.
  const fields = (Object.keys(captions) as Field[]).filter(field => guest[field])

  // Stays undefined for a guest without a frame; the panel then gets no `association`. A missing
  // `frameFill` falls back to navy.
  const frame = guest.frame && { ...userFrame(number, guest.frame, guest.frameFill), association: panelId }
  const panel = box(panelId, guest.panel, {
    ...(guest.isTransparent ? { fill: 'transparent' } : { fill: navy, outline: whiteOutline() }),
    radius: corners(),
    ...(frame && { association: frame.id }),
    fields: fields.map(field => ({ field, shapeId: captionId(field), language: 'zh', done: false })),
  })
  const texts = fields.map(field => {
    // A guest's look replaces single properties: `{ size: 28 }` keeps the usual label, style and
    // colours.
    const { label, size, style, lineHeight, defaultColor } = { ...captions[field], ...guest.looks?.[field] }
    const content = paragraph('left', `font-size: ${size}px;${style}`, label)
    // Spreading the number 0 adds nothing, so the introduction has no `lineHeight` unless its look
    // sets one.
    const rest = { association: panelId, defaultColor, ...(lineHeight && { lineHeight }) }
    return text(captionId(field), guest[field]!, content, rest)
  })
  return [...(frame ? [frame] : []), panel, ...texts]
}
