/** Operations on a scheme's records. They change plain, writable records in place. */
import { i18n } from '@/renderer/ui/i18n'
import { CardFieldLabels, DragTips, ShapeType, USE } from '@/shared/director-constants'
import type { BusinessCard, DirectorMember, DirectorShape, DirectorSlide } from '@/shared/records/director'
import { sameId, type Id } from '@/shared/records/id'
import type { ReadOnly } from '@/store'
import { ulid } from '@/renderer/common/ulid'
import { cloneFnJSON } from '@vueuse/core'

type CardTexts = Record<'zh' | 'en', Partial<BusinessCard>>
type Shapes<Shape> = { readonly shapes: readonly Shape[] }

/** A writable deep copy, also of a record in the store. */
export const cloneSlide = (slide: ReadOnly<DirectorSlide>): DirectorSlide =>
  cloneFnJSON(slide) as DirectorSlide

/** A copy of a layout or slide whose shapes have new ids. The slide's own `id` stays. */
export function copySlide(source: ReadOnly<DirectorSlide>): DirectorSlide {
  const slide = cloneSlide(source)
  const renamed: string[] = [ShapeType.IMAGE, ShapeType.SHAPE, ShapeType.TEXT]
  const newIds = new Map(
    slide.shapes.filter(({ type }) => renamed.includes(type)).map(({ id }) => [id, ulid()]),
  )
  const newId = (id: string) => newIds.get(id) ?? id
  for (const shape of slide.shapes) {
    shape.id = newId(shape.id)
    if (shape.association) shape.association = newId(shape.association)
    for (const entry of shape.fields ?? []) entry.shapeId = newId(entry.shapeId)
  }
  return slide
}

export const findShape = <Shape extends { id: string }>(
  slide: Shapes<Shape>,
  id?: string,
): Shape | undefined => slide.shapes.find(shape => shape.id === id)

/** The frame of the slide that is bound to this member. */
export const frameOf = <Shape extends ReadOnly<DirectorShape>>(
  slide: Shapes<Shape>,
  uid: Id,
): Shape | undefined => slide.shapes.find(({ tags }) => sameId(tags?.uid, uid))

export const showsShare = (slide: ReadOnly<DirectorSlide>): boolean =>
  slide.shapes.some(({ tags }) => tags?.type === USE.SCREENSHARE)

/** Plain text as HTML writes it. */
function asHtml(text: string): string {
  const holder = document.createElement('div')
  holder.textContent = text
  return holder.innerHTML
}

/** A caption's `content` with its text replaced and its markup kept. Text that markup splits stays as it is. */
export function replaceCaptionText(content: string, value: string): string {
  const template = document.createElement('template')
  template.innerHTML = content
  const text = template.content.textContent
  if (!text) return content
  // Only between tags: a short text such as "p" also occurs inside them.
  const pieces = content.split(/(<[^>]*>)/)
  const written = asHtml(text)
  const index = pieces.findIndex(piece => !piece.startsWith('<') && piece.includes(written))
  if (index >= 0) pieces[index] = pieces[index]!.replace(written, () => asHtml(value))
  return pieces.join('')
}

function writeCaptions(
  slide: DirectorSlide,
  panelId: string | undefined,
  texts: CardTexts,
  done: boolean,
): void {
  for (const entry of findShape(slide, panelId)?.fields ?? []) {
    const value = texts[entry.language]?.[entry.field]
    const caption = findShape(slide, entry.shapeId)
    if (!value || !caption) continue
    if (caption.content) caption.content = replaceCaptionText(caption.content, String(value))
    entry.done = done
  }
}

/** Writes a card's values into a panel's captions. A caption without a value stays as it is. */
export const fillPanel = (slide: DirectorSlide, panelId: string | undefined, card: CardTexts): void =>
  writeCaptions(slide, panelId, card, true)

/** Gives a panel's captions their labels back. */
const resetPanel = (slide: DirectorSlide, panelId: string | undefined): void =>
  writeCaptions(slide, panelId, CardFieldLabels, false)

function setFrameText(frame: DirectorShape, text: string): void {
  frame.text = { ...frame.text, content: asHtml(text) }
}

/** Writes whose camera the frame shows. */
export const nameFrame = (frame: DirectorShape, name: string): void =>
  setFrameText(frame, `${name}的视频画面`)

/** Binds a share frame to the screen share. Returns false if the slide shows that already. */
export function bindShare(slide: DirectorSlide, frameId: string): boolean {
  const frame = findShape(slide, frameId)
  if (frame?.use !== USE.SCREENSHARE || showsShare(slide)) return false
  frame.tags = { type: USE.SCREENSHARE }
  setFrameText(frame, i18n.t('director.ShareWindowScreen'))
  return true
}

/** Binds a frame to a member. Returns false if the slide shows that member already. */
export function bindMember(slide: DirectorSlide, frameId: string, member: ReadOnly<DirectorMember>): boolean {
  const frame = findShape(slide, frameId)
  if (!frame?.use || frameOf(slide, member.identityId)) return false
  frame.tags = { type: USE.USER, uid: member.identityId, avatar: member.avatar ?? '' }
  nameFrame(frame, member.name)
  // The panel may hold the card of whoever was in the frame before.
  if (findShape(slide, frame.association)?.fields?.some(({ done }) => done))
    resetPanel(slide, frame.association)
  return true
}

/** Shows a member's card in the frame that is bound to that member, if there is one, and in its panel. */
export function applyCard(slide: DirectorSlide, uid: Id, card: CardTexts): void {
  const frame = frameOf(slide, uid)
  if (!frame) return
  if (card.zh.name) nameFrame(frame, card.zh.name)
  fillPanel(slide, frame.association, card)
}

export function unbindFrame(slide: DirectorSlide, frameId: string): void {
  const frame = findShape(slide, frameId)
  if (!frame?.use) return
  frame.tags = null
  setFrameText(frame, frame.use === USE.USER ? DragTips.USERDRAGTIPS : DragTips.SCREENRDRAGTIPS)
  if (frame.use === USE.USER) resetPanel(slide, frame.association)
}
