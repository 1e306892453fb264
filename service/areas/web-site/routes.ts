import { deployment } from '@/shared/deployment'
import { ServiceError } from '../../core/errors'
import { goTo, type Router } from '../../core/router'
import { findQuestions } from './help-centre'
import { issueWebToken, signInOf, startSession } from '../sign-in/sign-in'
import { sessionCookie } from '../sign-in/routes'

/** Web site addresses that the client opens in the user's browser. */
export function webSiteRoutes(routes: Router): void {
  for (const path of ['/', '/help', '/download', '/mobile-app/private-url']) {
    routes.open('GET', path, ({ request, reply }) => {
      const query = new URLSearchParams(request.fields as Record<string, string>).toString()
      return goTo({ reply }, `${request.base}/web/?page=${encodeURIComponent(path + (query && `?${query}`))}`)
    })
  }

  routes.open('GET', '/lesson/fullscreen/{id}', call =>
    goTo(call, `${call.request.base}/web/?page=${encodeURIComponent(call.request.path)}`),
  )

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
    // Only to paths of our own, so there is no open redirect. A placeholder stands for the rest of the web site.
    const next = text('next')
    const isServed = routes.find('GET', next.replace(/\?.*/, '')) !== undefined
    return goTo({ reply }, request.base + (isServed ? next : `/web/?page=${encodeURIComponent(next)}`))
  })
}

/** Invitation links: a lesson's or a reservation's code behind a short host name and the edition's letters. */
export function shortLinkRoutes(routes: Router): void {
  for (const [edition, path] of Object.entries(deployment.shortLinkPaths)) {
    routes.open('GET', `/${path}{code}`, ({ service, text, reply }) => {
      const world = service.worldOf(Number(edition))
      if (!world) throw new ServiceError(404, 'no such edition', { status: 404 })
      return goTo({ reply }, service.phonePage(world, { join: text('code') }))
    })
  }
}
