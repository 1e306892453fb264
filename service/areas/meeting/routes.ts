/*
 * Exposes the lesson's video meeting over HTTP: starting and ending it, joining and leaving,
 * devices, screen sharing, and the bans on speaking and sharing. Handlers check the input and the
 * caller's rights, then change the lesson's state through the functions of `./meeting` or directly
 * on the object that `runningMeeting` returns. Changes that others in the lesson must see are
 * pushed to its sockets, while the GET routes give the same state to clients that ask for it.
 */
import { teaches } from '@/shared/constants'
import { directorSuffixes, type MeetingConfig } from '@/shared/records/meeting'
import { badRequest, refusal, ServiceError } from '../../core/errors'
import type { LessonCall, Router } from '../../core/router'
import { roleIn } from '../lessons/lessons'
import {
  endInteractive,
  endShare,
  isInteractive,
  joinMeeting,
  leaveMeeting,
  meetingSettingsOf,
  participantsOf,
  runningMeeting,
  setDevice,
  startInteractive,
  type Participant,
} from './meeting'

const providers = [2, 3]

/**
 * Throws if no meeting is running. Without a `directorId` the token is issued for the caller's
 * plain identity id. A given one must be that identity id followed by one of the
 * `directorSuffixes`, so that a token cannot be had in somebody else's name.
 */
function configFor({ service, lesson, person }: LessonCall<never>, directorId = ''): MeetingConfig {
  const ownIds = Object.values(directorSuffixes).map(suffix => person.identityId + suffix)
  if (directorId && !ownIds.includes(directorId)) throw badRequest('not an id of the caller')
  const { provider, share } = runningMeeting(lesson)
  const token = service.sfu.token(lesson.id, directorId || person.identityId)
  return {
    provider,
    appId: 1400000001,
    liveAppId: 1300000001,
    bizId: 100001,
    channel: lesson.id,
    token,
    // The stand-in's one token also grants the room's rights.
    privateMapKey: token,
    shareInfo: share,
  }
}

function entryOf({ person: { identityId, name, avatar }, role, audio, video }: Participant) {
  return { identityId, name, avatar, role, audio, video }
}

/**
 * Returns the value it has checked, so a caller can validate and assign in one expression. A
 * missing field is refused like a wrong one, while 0 passes if it is in the list.
 */
function oneOf(allowed: number[], value: number | undefined): number {
  if (value === undefined || !allowed.includes(value)) throw badRequest(`expected one of ${allowed.join()}`)
  return value
}

/** The lesson's video meeting. */
export function meetingRoutes(routes: Router): void {
  routes.teaching('POST', '/api/v3/lesson/meeting/interactive', call => {
    // The answer may name another provider than the one requested: if a meeting with provider 2 is
    // running and 3 is asked for, the running one stays and the config says 2. A provider set
    // through the control route also wins over the request.
    startInteractive(call, oneOf(providers, call.number('provider')))
    return configFor(call)
  })
  routes.teaching('POST', '/api/v3/lesson/meeting/interactive/cancel', call => {
    endInteractive(call)
    return true
  })
  // Answers null when there is no meeting, where `configFor` alone would throw.
  routes.inLesson('GET', '/api/v3/lesson/meeting/get-config', call =>
    isInteractive(call.lesson) ? configFor(call, call.text('liveCasterIdentityId')) : null,
  )

  routes.inLesson('POST', '/api/v3/lesson/meeting/join', call =>
    joinMeeting(call, { video: call.flag('video'), audio: call.flag('audio') }),
  )
  routes.inLesson('POST', '/api/v3/lesson/meeting/leave', call => leaveMeeting(call))
  routes.inLesson('POST', '/api/v3/lesson/meeting/device', call => {
    for (const type of ['audio', 'video'] as const) {
      // A field that is absent leaves its device as it was: `{ audio: true }` does not switch the
      // camera off, although `flag` would have to give some value for it.
      if (type in call.request.fields) setDevice(call, call.person.identityId, type, call.flag(type))
    }
  })
  // The reports are in the console's log; nothing else reads them.
  routes.inLesson('POST', '/api/v3/lesson/meeting/report', () => {})

  // Students appear here only while their camera or microphone is on; the other roles are listed
  // in any case. Auditors have the role name `student` in the meeting, so the same condition
  // applies to them.
  routes.inLesson('GET', '/api/v3/lesson/meeting/talk-list', ({ lesson }) => ({
    items: [...participantsOf(lesson).values()]
      .filter(({ role, audio, video }) => role !== 'student' || audio || video)
      .map(one => ({ ...entryOf(one), meetingUID: one.person.identityId })),
  }))
  routes.inLesson('GET', '/api/v3/lesson/meeting/member-list', ({ lesson, number }) => {
    // Size and page are raised to at least 1, so the slice cannot start below 0. Page 2 with the
    // default size takes positions 100 to 199, and a page past the end is empty.
    const size = Math.max(1, number('page_size') ?? 100)
    const page = Math.max(1, number('current_page') ?? 1)
    const members = [...participantsOf(lesson).values()].slice((page - 1) * size, page * size)
    return { items: members.map(one => ({ ...entryOf(one), userId: one.person.id })) }
  })

  routes.inLesson('POST', '/api/v3/lesson/meeting/share', ({ world, sockets, lesson, person, number }) => {
    const meeting = runningMeeting(lesson)
    // Those who teach may share in any state; everybody else needs state 2.
    const mayShare = teaches(roleIn(world, lesson, person)) || meeting.fssState === 2
    if (!mayShare) throw new ServiceError(refusal.notAllowed, '没有共享权限')
    const { identityId, name } = person
    const shareId = number('shareId') ?? identityId
    // Replaces a share that is already running. The identity id stored here is what `endShare`
    // compares, so the replaced person can no longer end it.
    meeting.share = { shareId, shareName: name, identityId }
    sockets.push(lesson.id, { op: 'sharescreen', uid: identityId, shareid: shareId, sharename: name })
  })
  routes.inLesson('POST', '/api/v3/lesson/meeting/share/cancel', call => endShare(call))

  routes.inLesson('GET', '/api/v3/lesson/meeting/forbidden-speech/state', ({ lesson }) => {
    const { fsState, fssState } = runningMeeting(lesson)
    return { fsState, fssState }
  })
  routes.teaching('POST', '/api/v3/lesson/meeting/forbidden-speech/ops', ({ sockets, lesson, number }) => {
    // `runningMeeting` is evaluated first, so a missing meeting is reported before a wrong value.
    // `oneOf` throws before the assignment, which leaves the old state in place and pushes
    // nothing.
    const value = (runningMeeting(lesson).fsState = oneOf([0, 1, 2, 3, 4], number('fs_state')))
    sockets.push(lesson.id, { op: 'bandevice', type: 'fs', value }, { role: 'student' })
    return true
  })
  routes.teaching('POST', '/api/v3/lesson/meeting/forbidden-share-screen/ops', call => {
    const value = (runningMeeting(call.lesson).fssState = oneOf([0, 1, 2], call.number('fss_state')))
    call.sockets.push(call.lesson.id, { op: 'bandevice', type: 'fss', value }, { role: 'student' })
    return true
  })

  // Takes effect at the next start; a meeting that is already running keeps its provider.
  routes.open('POST', '/_control/meeting/provider', ({ world, number }) => {
    meetingSettingsOf(world).provider = oneOf(providers, number('provider'))
  })
}
