import type { LiveTemplate } from '@/shared/endpoints/live-layouts'
import { ServiceError } from '../../core/errors'
import { perWorld } from '../../core/state'
import type { World } from '../../core/world'
import type { Person } from '../people/people'

const templatesOf = perWorld(() => new Map<number, LiveTemplate>())

/** A teacher who has saved nothing has no layouts, so the client uses its built-in ones. */
export const liveTemplateOf = (world: World, person: Person): LiveTemplate =>
  templatesOf(world).get(person.id) ?? { videoQuality: 1, videoAutoHidden: false, layout: {} }

/** Keeps what was not posted: a video live sends one layout at a time, an audio live only `videoAutoHidden`. */
export function saveTemplate(world: World, person: Person, posted: LiveTemplate): void {
  const before = liveTemplateOf(world, person)
  const {
    videoQuality = before.videoQuality,
    videoAutoHidden = before.videoAutoHidden,
    background = posted.recordMode ? undefined : before.background, // the teacher may have deleted it
    recordMode = before.recordMode,
  } = posted
  if (![1, 2, 3].includes(videoQuality ?? 0)) throw new ServiceError(400, 'unknown quality')
  for (const [index, layout] of Object.entries(posted.layout ?? {})) {
    if (!/^[123]$/.test(index) || !Array.isArray(layout?.shapes)) throw new ServiceError(400, 'not a layout')
  }
  templatesOf(world).set(person.id, {
    videoQuality,
    videoAutoHidden,
    background,
    recordMode: recordMode?.toString(),
    layout: { ...before.layout, ...posted.layout },
  })
}
