/*
 * Supplies the default settings of a person and merges posted changes into their record in place.
 */
import type { Person } from '../people/people'

const isGroup = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Merges posted settings. A group keeps the keys that were not posted. */
export function updateSettings(person: Person, changes: Record<string, unknown>): void {
  for (const [key, value] of Object.entries(changes)) {
    // Assigning to `__proto__` would replace the prototype of the record instead of adding a key.
    if (key === 'lessonId' || key === '__proto__') continue
    const before = person.settings[key]
    // Merging goes one level deep: posting `DanmukuConfig` with only `DanmuMode` keeps
    // `SpeedRatio`, but a list, a plain value or null replaces what was there.
    person.settings[key] = isGroup(value) && isGroup(before) ? { ...before, ...value } : value
  }
}

/**
 * A function, so that each call gives a new object, which `updateSettings` may then change.
 */
export const defaultSettings = (): Record<string, unknown> => ({
  LectureSlidesConfig: { SlideNavInterval: 2500, SlideWForExport: 640 },
  DanmukuConfig: { SpeedRatio: 0.095, DanmuMode: 1 },
  show_presentation: 'all',
  problem_show_answer: true,
  show_user_profile: true,
  joinWithAudio: true,
  defaultMute: true,
  defaultNoCamera: true,
  random_type: 1,
  rollCallRangeState: 0,
  show_emoji: 1,
  qrCodeState: 0,
})
