/*
 * Keeps the user's settings, the feature flags and what is known about updates. Settings and flags
 * are changed by partial updates merged into the current object, so a caller sends only what
 * differs. They and `updaterInfo` outlive a lesson, whereas `closeUpdater` goes back to false with
 * each `reset`.
 */
import type { FeatureFlags, NormalSet } from '@/shared/records/settings'
import { setters } from '../setters'

export interface SettingsState {
  normalSet: NormalSet
  featureFlags: FeatureFlags
  updaterInfo: { currVersion?: string; remoteVersion?: string }
  /** The teacher has closed the update dialog. */
  closeUpdater: boolean
}

export const settingsState = (): SettingsState => ({
  normalSet: {
    autoAudio: false,
    silence: true,
    noCamera: true,
    speaker: '',
    speakerLevel: '',
    speakerVolume: '',
    microphone: '',
    microphoneLevel: '',
    microphoneVolume: '',
    video: '',
    shareddesktop: false,
    lang: '',
    devicesUpdateTimes: 0,
    enableUpdater: true,
    enableShortcuts: true,
    defaultServer: -1,
    show_emoji: -1,
    screenshotShortcuts: true,
  },
  featureFlags: {
    externalLive: false,
    selectCloneClassroom: false,
    prepackaged: false,
    digitalPen: false,
    vote: false,
    blackBoard: false,
  },
  updaterInfo: {},
  closeUpdater: false,
})

export const settingsMutations = {
  ...setters<SettingsState>()({
    setUpdaterInfo: 'updaterInfo',
    setCloseUpdater: 'closeUpdater',
  }),
  /** Changes the given settings and keeps the others. */
  setNormalSet(state: SettingsState, changes?: Partial<NormalSet> | null) {
    // `Object.assign` skips null and undefined sources, so a call without changes does nothing. A
    // key that is present with the value undefined does overwrite the setting.
    Object.assign(state.normalSet, changes)
  },
  setFeatureFlags(state: SettingsState, changes?: Partial<FeatureFlags> | null) {
    // The merge is one level deep and happens in place: `{ vote: true }` leaves the other five
    // flags as they were.
    Object.assign(state.featureFlags, changes)
  },
}
