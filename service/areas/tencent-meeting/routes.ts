/*
 * Serves the client's meeting calls and those of the embedded pages. A signed-in person binds an
 * account, a teaching call starts a meeting with it, and members of the lesson look up the running
 * one by the lesson's id. Accounts are read from the world, the meeting from the lesson's state.
 */
import { refusal, ServiceError } from '../../core/errors'
import { goTo, type Call, type Router } from '../../core/router'
import { roleIn } from '../lessons/lessons'
import { accountsOf, bindAccount } from './accounts'
import { endMeeting, meetingOf, startMeeting } from './meetings'

export function tencentMeetingRoutes(routes: Router): void {
  routes.teaching('POST', '/api/v3/lesson/meeting/tencent/end', endMeeting)
  routes.signedIn('GET', '/api/v3/lesson/meeting/tencent/check-bind', ({ world, person }) => {
    const bindList = accountsOf(world, person)
    return { bind: bindList.length > 0, bindList }
  })
  routes.inLesson('GET', '/api/v3/lesson/meeting/tencent/meeting-info', ({ lesson }) => {
    const { running } = meetingOf(lesson)
    if (!running) throw new ServiceError(400, '会议不存在')
    return { accountType: running.host.accountType }
  })
  pageRoutes(routes)
}

/** The pages that the client embeds, and the calls that only they make. */
function pageRoutes(routes: Router): void {
  // One page serves all three and tells them apart by `view`: /authorize/bind?id=5 leads to
  // /tencent-meeting/?view=bind&id=5.
  for (const view of ['meeting', 'bind', 'invitation']) {
    routes.signedIn('GET', `/authorize/${view}`, (call: Call) =>
      goTo(
        call,
        `${call.request.base}/tencent-meeting/?${new URLSearchParams({ view, id: call.text('id') })}`,
      ),
    )
  }

  routes.signedIn('POST', '/authorize/meeting/bind', ({ world, person, text }) =>
    bindAccount(world, person, text('username')),
  )

  routes.teaching('POST', '/authorize/meeting/start', call => {
    // Searches only the caller's own accounts, so an openId that someone else bound is refused
    // like an unknown one.
    const account = accountsOf(call.world, call.person).find(({ openId }) => openId === call.text('openId'))
    if (!account) throw new ServiceError(400, '请先绑定腾讯会议账号')
    return startMeeting(call, account)
  })

  routes.signedIn('GET', '/authorize/meeting/running', ({ world, person, text }) => {
    const lesson = world.lessons.get(text('id'))
    // A signed-in call isn't tied to a lesson, so membership is checked here. Outsiders get the
    // same error as for a lesson that doesn't exist.
    if (!lesson || !roleIn(world, lesson, person)) throw new ServiceError(refusal.unknownLesson, '课程不存在')
    const { running } = meetingOf(lesson)
    // Gives undefined while no meeting runs, where meeting-info throws.
    return running && { code: running.code, title: lesson.title, hostName: running.host.username }
  })
}
