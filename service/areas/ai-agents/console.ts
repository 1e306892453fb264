/*
 * Steers replies from outside the chat by writing to the world's scripts, which the send route
 * reads for each message. A queued script serves one reply, while the pace stays until it is
 * changed.
 */
import { badRequest } from '../../core/errors'
import type { Router } from '../../core/router'
import { personNamed } from '../people/seed'
import { scriptsOf, type ReplyScript } from './reply-stream'

/** Console calls: what the next reply says and how it arrives, and who has bound a phone. */
export function agentConsole(routes: Router): void {
  routes.open('POST', '/_control/ai/reply', ({ world, request }) => {
    const { cut } = request.fields as Partial<ReplyScript>
    if (cut && cut !== 'character' && cut !== 'object') throw badRequest('cut: character or object?')
    scriptsOf(world).next.push(request.fields)
  })

  routes.open('POST', '/_control/ai/pace', ({ world, number }) => {
    const { pace } = scriptsOf(world)
    // Unlike ||, the ?? operator lets a delay of 0 through.
    pace.length = number('length') ?? pace.length
    pace.delay = number('delay') ?? pace.delay
  })

  routes.open('POST', '/_control/ai/phone', ({ world, text }) => {
    personNamed(world, text('person')).phone = text('phone')
  })
}
