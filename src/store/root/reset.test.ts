/*
 * Guards the key list in reset.ts: it fills every root key with a marker, runs both resets and
 * compares the keys that still hold the marker with `outlivingKeys`. A key added to the state
 * therefore fails the test until somebody decides whether it outlives a lesson.
 */
import { expect, it } from 'vitest'
import { resetMutations } from './reset'
import { rootState, type RootState } from './state'

/** The user, the settings, the add-in's link, the computer, and what the next lesson replaces. */
// prettier-ignore
const outlivingKeys = [
  'user', 'auth', 'sid', 'role', 'agents', 'serverInfo', 'outsideUser',
  'reLogin', 'platform', 'isWin7', 'handle', 'settingHandle', 'displays',
  'mainDisplayId', 'reportLog', 'keyCode', 'normalSet', 'featureFlags', 'updaterInfo', 'leftLessons', 'lessonAllStatus',
  'needWakelesson', 'hasOpenedCourseware', 'socketMsg', 'presentation', 'allPresentation', 'step',
  'addinStatus', 'hasAddin', 'addinMsg', 'addinReceiveMsg', 'macAddinMsg', 'macAddinReceiveMsg',
  'addinRect', 'addin', 'problem', 'unlockproblem', 'currentProblemShowResult', 'sendsProblemList',
  'danmu', 'postDanmu', 'speed', 'visibleEmoji', 'rollcallStatus', 'rollcallModel',
  'rollcallRange', 'meetingSDK', 'screenInfos', 'liveParams', 'pushLiveURL', 'connectPaint',
]

it('clears every key at the end of a lesson, but for those that are known to outlive it', () => {
  const keys = Object.keys(rootState())
  const state = Object.fromEntries(keys.map(key => [key, 'of the old lesson'])) as unknown as RootState
  // Must come first, as at a real lesson end: it nulls `lesson`, so `reset` skips filing it.
  // Otherwise `reset` would call `filter` on the marker string in `leftLessons` and throw.
  resetMutations.resetEndLesson(state)
  resetMutations.reset(state)
  const kept = Object.entries(state).filter(([, value]) => value === 'of the old lesson')
  // The comparison includes order, so `outlivingKeys` has to follow the key order of
  // `rootState()`.
  expect(
    kept.map(([key]) => key),
    'A new key belongs into `lessonKeys` of reset.ts, or, if it outlives a lesson, into `outlivingKeys` here',
  ).toEqual(outlivingKeys)
})
