/** What a slide shows during a lesson: speakers in its automatic frames, and no labels in place of card values. */
import { sameId, type Id } from '@/shared/records/id'
import { USE } from '@/shared/director-constants'
import { replaceCaptionText } from '../common/scheme'
import type { ShapeInfo } from '../common/slide/slide-styles'

/** The speaker's id by the id of the automatic frame. */
export type Assignments = ReadonlyMap<string, string>

/**
 * Those with the microphone on; who turned it on first comes first. The order in which a window heard of the
 * participants would fill the preview's frames differently from those on air.
 */
export function inSpeakingOrder<Speaker extends { id: Id; audio?: unknown }>(
  speakers: readonly Speaker[],
  before: readonly { id: Id }[],
): Speaker[] {
  const active = speakers.filter(({ audio }) => audio)
  const known = before.flatMap(({ id }) => active.find(speaker => sameId(speaker.id, id)) ?? [])
  return [...new Set([...known, ...active])]
}

const isFrame = ({ use, tags }: ShapeInfo) =>
  use === USE.USER || (use === USE.SCREENSHARE && tags?.type === USE.USER)

const isAutomatic = (shape: ShapeInfo) => isFrame(shape) && !shape.tags?.uid

/** A speaker keeps a frame while the microphone is on. Free frames get the first speakers who have none. */
export function assignSpeakers(
  shapes: readonly ShapeInfo[],
  speakerIds: readonly Id[],
  ownId: Id,
  before: Assignments = new Map(),
): Assignments {
  const excluded = [ownId, ...shapes.filter(isFrame).map(({ tags }) => tags?.uid)]
  const candidates = new Set(speakerIds.filter(id => !excluded.some(other => sameId(other, id))).map(String))
  const frames = shapes.filter(isAutomatic)
  const assignments = new Map<string, string>()
  function assign(frameId: string, speakerId?: string): void {
    if (speakerId && !assignments.has(frameId) && candidates.delete(speakerId))
      assignments.set(frameId, speakerId)
  }
  for (const { id } of frames) assign(id, before.get(id))
  for (const { id } of frames) assign(id, candidates.values().next().value)
  return assignments
}

/** The shapes to draw. The scheme's own records stay as they are. */
export function mapFrames(shapes: readonly ShapeInfo[], assignments: Assignments): ShapeInfo[] {
  const blanked = new Set(
    shapes.filter(isFrame).flatMap(frame => {
      const fields = shapes.find(({ id }) => id === frame.association)?.fields ?? []
      return fields.filter(({ done }) => !done || isAutomatic(frame)).map(({ shapeId }) => shapeId)
    }),
  )
  return shapes.map(shape => {
    if (isAutomatic(shape))
      return { ...shape, tags: { type: USE.USER, activeUid: assignments.get(shape.id) } }
    if (!blanked.has(shape.id) || !shape.content) return shape
    return { ...shape, content: replaceCaptionText(shape.content, '') }
  })
}
