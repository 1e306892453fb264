import { deployment } from '@/shared/deployment'
import { ServiceError } from '../../core/errors'
import { Raw, type Router } from '../../core/router'
import { findQuestions } from './help-centre'
import { issueWebToken, signInOf, startSession } from '../sign-in/sign-in'
import { sessionCookie } from '../sign-in/routes'

const goTo = (address: string, reply: Record<string, unknown>) => {
  reply['Location'] = address
  return new Raw('', 'text/plain', 302)
}

/** Web site addresses that the client opens in the user's browser. */
export function webSiteRoutes(routes: Router): void {
  for (const path of ['/', '/help', '/download', '/mobile-app/private-url']) {
    routes.open('GET', path, ({ request, reply }) => {
      const query = new URLSearchParams(request.fields as Record<string, string>).toString()
      return goTo(`${request.base}/web/?page=${encodeURIComponent(path + (query && `?${query}`))}`, reply)
    })
  }

  routes.open('GET', '/help_center/questions', ({ number, text, request }) => ({
    questions: findQuestions({
      category: number('category_id'),
      english: request.headers['accept-language']?.startsWith('en') ?? false,
      newestFirst: text('order') === 'desc',
      page: number('page') ?? 1,
      perPage: number('per_page') ?? 20,
    }),
  }))

  routes.signedIn('GET', '/v/course_meta/get_sso_token', ({ world, person }) => ({
    token: issueWebToken(world, person),
  }))

  routes.open('GET', '/link/desktop_links', ({ world, text, request, reply }) => {
    const person = world.people.get(signInOf(world).webTokens.get(text('crypt')) ?? 0)
    signInOf(world).webTokens.delete(text('crypt'))
    if (!person) throw new ServiceError(403, 'this link has been used', { status: 403 })
    const { sid } = startSession(world, person)
    reply['Set-Cookie'] = sessionCookie(sid)
    // No open redirect: `next` is only passed on as a parameter.
    return goTo(`${request.base}/web/?page=${encodeURIComponent(text('next'))}`, reply)
  })
}

/** Invitation links: a lesson's or a reservation's code behind a short host name and the edition's letters. */
export function shortLinkRoutes(routes: Router): void {
  for (const [edition, path] of Object.entries(deployment.shortLinkPaths)) {
    routes.open('GET', `/${path}{code}`, ({ service, text, reply }) => {
      const world = service.worldOf(Number(edition))
      if (!world) throw new ServiceError(404, 'no such edition', { status: 404 })
      return goTo(service.phonePage(world, { join: text('code') }), reply)
    })
  }
}
