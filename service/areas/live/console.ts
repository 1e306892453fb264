/*
 * Lets a control client look into the lives of a world and disturb them. The state and the
 * received FLV are read from the streams and lessons at the moment of the call. The fault settings
 * are shared with the code that accepts pushes and answers `get-params`, so a change counts from
 * the next push or call on and leaves connected publishers alone.
 */
import { badRequest } from '../../core/errors'
import { Raw, type Call, type Router } from '../../core/router'
import { livesOf } from './lives'
import { liveFaultsOf, openStream, streamsOf } from './streams'
import { watchTimeOf } from './student-routes'

/**
 * A stream without a publisher has no `push` and drops out through the empty array. The order is
 * that of opening the streams, not of starting to push.
 */
const pushesOf = ({ world }: Call) => [...streamsOf(world).values()].flatMap(({ push }) => push ?? [])

function liveState(call: Call) {
  const lessons = [...call.world.lessons.values()]
  return {
    /** Who is pushing now, whether or not a live has been started for it. */
    pushes: pushesOf(call).map(({ hasVideo, frames, times }) => ({ hasVideo, frames, times })),
    lives: lessons.flatMap(lesson =>
      livesOf(lesson).map(({ liveId, type, wsPush, ended = false }) => ({
        lessonId: lesson.id,
        liveId,
        type,
        wsPush,
        ended,
      })),
    ),
    watchTime: Object.fromEntries(lessons.map(lesson => [lesson.id, watchTimeOf(lesson)])),
  }
}
export type LiveConsoleState = ReturnType<typeof liveState>

export function consoleRoutes(routes: Router): void {
  routes.open('GET', '/_control/live', liveState)

  routes.open('GET', '/_control/live/received.flv', call => {
    // Takes the push on the stream opened last. While that one is not yet playable the call fails,
    // even if an older push could be watched.
    const push = pushesOf(call).at(-1)
    if (!push?.isPlayable) throw badRequest('nobody is pushing')
    return new Raw(push.watch(), 'video/x-flv')
  })

  routes.open('POST', '/_control/live/outside-address', call => ({ pushUrl: openStream(call).pushUrl }))

  routes.open('POST', '/_control/live/refuse', ({ world, flag }) => {
    liveFaultsOf(world).refusesPushes = flag('on')
  })

  routes.open('POST', '/_control/live/forbid', ({ world, text }) => {
    liveFaultsOf(world).noPermissionMessage = text('message')
  })
}
