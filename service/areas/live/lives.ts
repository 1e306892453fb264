/*
 * Keeps the lives of each lesson and tells the class when one starts or ends. A live borrows a
 * stream that exists before it and stays after it: the play addresses are built from the stream's
 * name, and the stream's `onChange` passes on that a publisher came or went while the live runs.
 * Starting ends the running live first, so the two never compete for the same callback.
 */
import type { LiveType } from '@/shared/endpoints/live'
import { refusal, ServiceError } from '../../core/errors'
import type { LessonCall } from '../../core/router'
import { perLesson } from '../../core/state'
import type { World } from '../../core/world'
import type { Lesson } from '../lessons/lessons'
import { addEvent } from '../timeline/timeline'
import { playlist, qualities, type Quality } from './renditions'
import type { Stream } from './streams'

export interface Live {
  liveId: number
  type: LiveType
  stream: Stream
  /** The class is told, and may watch. */
  wsPush: boolean
  /** The director broadcasts it. */
  caster?: boolean
  ended?: boolean
}

/** Oldest first. Only the last one can be running. */
export const livesOf = perLesson((): Live[] => [])

/**
 * Once the lesson is over nothing counts as running, even a live that was never ended.
 */
export const runningLive = (lesson: Lesson): Live | undefined =>
  lesson.endedAt ? undefined : livesOf(lesson).find(({ ended }) => !ended)

/** Where a live can be played. Only video comes in several definitions. */
export function addressesOf({ host }: World, { stream, type }: Live) {
  const flv = (quality: Quality) => `https://${host}/play/${stream.name}/${quality}.flv`
  const hls = (quality: Quality) => `https://${host}/play/${stream.name}/${quality}/${playlist}`
  const list = (address: typeof flv) =>
    type === 2 ? qualities.map(quality => ({ quality, url: address(quality) })) : []
  return { liveurl: { flv: flv('HIGH'), hls: hls('HIGH') }, streams: { flv: list(flv), hls: list(hls) } }
}

/** Takes the place of a live that a client has left running. */
export function startLive(call: LessonCall<never>, wanted: Omit<Live, 'liveId'>): { liveId: number } {
  const { world, sockets, lesson } = call
  if (lesson.endedAt) throw new ServiceError(refusal.lessonOver, '已经下课了。')
  const previous = runningLive(lesson)
  if (previous) endLive(call, previous)
  const live = { ...wanted, liveId: world.newId() }
  const { liveId, type, caster, stream } = live
  livesOf(lesson).push(live)
  // Ending a live closes the lesson's own stream, so a new live on the same address has to open it
  // again or its publisher would be refused. This must come after `endLive`, which may just have
  // closed this very stream.
  stream.closed = false
  if (live.wsPush) {
    const event = addEvent(lesson, 'LIVE_ON')
    sockets.push(lesson.id, {
      op: 'startlive',
      liveid: liveId,
      type,
      caster,
      ...addressesOf(world, live),
      event,
    })
    // Reads `stream.push` at the time of the change, so a reconnecting publisher reports 1.
    // Nothing is sent for a push that was there before the live started.
    stream.onChange = () => sockets.push(lesson.id, { op: 'livestatus', status: stream.push ? 1 : -1 })
  }
  return { liveId }
}

/** Ending it again changes nothing. */
export function endLive({ sockets, lesson }: LessonCall<never>, live: Live): void {
  if (live.ended) return
  live.ended = true
  // A publisher who disconnects after the end must not send the class a `livestatus`.
  live.stream.onChange = undefined
  // This turns away later pushes but does not cut a connected one. An outside address stays open
  // for its next live.
  if (live.stream.lessonId) live.stream.closed = true
  if (live.wsPush) sockets.push(lesson.id, { op: 'endlive', event: addEvent(lesson, 'LIVE_OFF') })
}

/**
 * Finds ended lives too, so stopping one twice is accepted, while an unknown or missing id is
 * refused.
 */
export function liveById(lesson: Lesson, liveId: number | undefined): Live {
  const live = livesOf(lesson).find(one => one.liveId === liveId)
  if (!live) throw new ServiceError(400, '直播不存在')
  return live
}
