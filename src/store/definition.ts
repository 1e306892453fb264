/** The store's definition, the same in the main process and in every page. */
import type { EmojiCount } from '@/shared/records/responses'
import { combine } from './combine'
import { assistantMutations, assistantState } from './modules/assistant'
import { deviceMutations, deviceState } from './modules/device'
import { directorMutations, directorState } from './modules/director'
import { liveMutations, liveState } from './modules/live'
import { studentMutations, studentState } from './modules/student'
import { voteMutations, voteState } from './modules/vote'
import { addinLinkMutations } from './root/addin'
import { boardMutations } from './root/board'
import { broadcastMutations } from './root/broadcast'
import { identityMutations } from './root/identity'
import { lessonMutations } from './root/lesson'
import { meetingMutations } from './root/meeting'
import { membersMutations } from './root/members'
import { presentationsMutations } from './root/presentations'
import { presenterMutations } from './root/presenter'
import { problemsMutations } from './root/problems'
import { resetMutations } from './root/reset'
import { responsesMutations } from './root/responses'
import { settingsMutations } from './root/settings'
import { rootState, type RootState } from './root/state'
import { toolsMutations } from './root/tools'
import { windowsMutations } from './root/windows'

const modules = {
  student: studentState,
  director: directorState,
  device: deviceState,
  vote: voteState,
  live: liveState,
  assistant: assistantState,
}

type Modules = { [M in keyof typeof modules]: ReturnType<(typeof modules)[M]> }

/** The root keys, and each module's state under the module's name. */
export interface State extends RootState, Modules {}

export function initialState(): State {
  const states = Object.entries(modules).map(([name, state]) => [name, state()])
  return combine(rootState(), Object.fromEntries(states) as Modules)
}

/** All mutations by name. "director/setSlides" gets the state of module `director`, others the root state. */
export const mutations = combine(
  identityMutations,
  windowsMutations,
  settingsMutations,
  lessonMutations,
  presenterMutations,
  presentationsMutations,
  addinLinkMutations,
  problemsMutations,
  responsesMutations,
  membersMutations,
  meetingMutations,
  broadcastMutations,
  boardMutations,
  toolsMutations,
  resetMutations,
  studentMutations,
  directorMutations,
  deviceMutations,
  voteMutations,
  liveMutations,
  assistantMutations,
)

type PayloadOf<F> = F extends (context: never, ...payload: infer P) => unknown ? P : never

export type MutationType = keyof typeof mutations
export type Payload<T extends MutationType> = PayloadOf<(typeof mutations)[T]>
export type Commit = <T extends MutationType>(type: T, ...payload: Payload<T>) => void

/** A committed mutation as subscribers see it: `type` determines `payload`. */
export type Mutation = { [T in MutationType]: { type: T; payload: Payload<T>[0] } }[MutationType]

/**
 * Types whose dispatch does more than commit the mutation of the same name. Timestamps and new ids are
 * created here, once, because every process replays the mutation.
 */
export const actions = {
  setEmoji(commit: Commit, emoji: EmojiCount) {
    commit('setEmoji', { ...emoji, dt: Date.now() })
  },
  resetEndLesson(commit: Commit) {
    commit('resetEndLesson')
    commit('reset')
  },
}

type Actions = typeof actions
export type DispatchPayload<T extends MutationType> = T extends keyof Actions
  ? PayloadOf<Actions[T]>
  : Payload<T>
export type Dispatch = <T extends MutationType>(type: T, ...payload: DispatchPayload<T>) => void

/**
 * The types that the main process relays to every page. All others stay local to the page. One that belongs to a single
 * lesson also has a place in `src/main/two-lessons.ts`.
 */
export const sharedTypes: ReadonlySet<string> = new Set<MutationType>([
  'sendAddinMsg',
  'setAddinStatus',
  'setUser',
  'setAuth',
  'setSid',
  'setServerInfo',
  'setUpdaterInfo',
  'setNormalSet',
  'setMeeting',
  'changeMeeting',
  'toggleMeetingDevice',
  'setLesson',
  'changeLesson',
  'setRole',
  'setFeatureFlags',
  'setFullscreen',
  'setRollDanmu',
  'setDanmu',
  'resetEndLesson',
  'reset',
  'setLaster',
  'setAgents',
  'setDeepLinks',
  'setAddin',
  'changeAddinSlides',
  'setAddinSlidesSent',
  'removeAddinSlides',
  'setMacAddinMsg',
  'sendMacAddinMsg',
  'setAllPresentation',
  'changeOpenPresentations',
  'director/setScreenActiveIndex',
  'director/setSlides',
  'director/setSetting',
  'director/setRecordSourceActive',
  'setHasOpenedCourseware',
  'resetAddin',
  'setPaintSettings',
  'setConnectPaint',
  'setPaintData',
  'setPaintEventMsg',
  'setExerciseLib',
])
